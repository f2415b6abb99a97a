import type { Navigator } from '../../../navigation/navigator.ts';
import type { AppUpdateModel } from '../../../panelkit/api/app-version.ts';
import { showXbDialog } from '../../widgets/XbDialog.tsx';

/**
 * A file of its own, so that the dialog and the downloader stay out of the first screen. `beforeOpen` is called once they
 * have loaded, and may return false to keep the dialog closed.
 */
export function showXbUpdateDialog(
  navigator: Navigator,
  update: AppUpdateModel,
  beforeOpen?: () => boolean,
): void {
  const load = () =>
    import('./XbUpdateDialog.tsx').then(({ XbUpdateDialog }) => <XbUpdateDialog offered={update} />);
  void showXbDialog(navigator, load, { isDismissible: !update.force, beforeOpen });
}
