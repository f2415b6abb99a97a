import type { Navigator } from '../../../navigation/navigator.ts';
import type { AppUpdateModel } from '../../../panelkit/api/app-version.ts';
import { showXbDialog } from '../../widgets/XbDialog.tsx';

/** A file of its own, so that the dialog and the downloader stay out of the first screen. */
export function showXbUpdateDialog(navigator: Navigator, update: AppUpdateModel): void {
  const load = () =>
    import('./XbUpdateDialog.tsx').then(({ XbUpdateDialog }) => <XbUpdateDialog offered={update} />);
  void showXbDialog(navigator, load, { isDismissible: !update.force });
}
