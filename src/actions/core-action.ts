/** Restarts the core and goes on as before, and puts things right when the core has ended by itself. */
import { action, Action } from '../common/atoms.ts';
import { coreController } from '../core/core-controller.ts';
import { service } from '../core/service.ts';
import { currentAppLocalizations } from '../l10n/localizations.ts';
import { showNotifier } from '../navigation/messages.ts';
import { coreStatusProvider, isStartProvider } from '../providers/running.ts';
import { connectCore } from './connect/connect-core.ts';
import { setupActionProvider } from './setup-action.ts';

class CoreAction extends Action {
  /** Starts the core anew. A proxy that ran runs again afterwards. */
  async initCore(): Promise<void> {
    this.set(coreStatusProvider, 'disconnected');
    await service.shutdown();
    await this.tryInitCore();
  }

  /** Connects when there is no connection; otherwise nothing happens. */
  async tryInitCore(): Promise<void> {
    if (service.isConnected) return;
    if (this.get(isStartProvider)) await this.get(setupActionProvider).updateStatus(true);
    else if (await connectCore(this)) await this.get(setupActionProvider).applyProfile({ force: true });
  }

  /** The core has ended by itself. In the background the run state stays, so that coming back starts the proxy again. */
  async crash(message: string): Promise<void> {
    if (!service.isConnected) return;
    this.set(coreStatusProvider, 'disconnected');
    if (globalThis.document?.visibilityState !== 'hidden') {
      this.get(setupActionProvider).clearRunState();
      showNotifier(message);
    }
    await service.shutdown();
  }

  /** The connection to the phone was broken for a moment; the core may have ended with the other side. */
  async checkCore(): Promise<void> {
    if (!service.isConnected || (await coreController.getIsInit())) return;
    await this.crash(currentAppLocalizations().coreNoAnswer);
    await this.tryInitCore();
  }
}

export const coreActionProvider = action(CoreAction);
