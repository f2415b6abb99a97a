/** Exits the app, or sends it to the background when back is pressed on the home screen. */
import { closePage } from '../../bridge/close-page.ts';
import { commonPrint } from '../common/app-log.ts';
import { action, Action } from '../common/atoms.ts';
import { app } from '../native/app.ts';
import { appSettingProvider } from '../providers/settings.ts';

class SystemAction extends Action {
  /** The VPN keeps running without the app. */
  exit(): void {
    commonPrint.log('exit');
    closePage();
  }

  async back(): Promise<void> {
    if (this.get(appSettingProvider).minimizeOnExit) await app.moveTaskToBack();
    else this.exit();
  }
}

export const systemActionProvider = action(SystemAction);
