/** The three ways to add a profile: QR code, file and URL. */
import urlIcon from '@material-design-icons/svg/sharp/cloud_download.svg?raw';
import qrCodeIcon from '@material-design-icons/svg/sharp/qr_code.svg?raw';
import fileIcon from '@material-design-icons/svg/sharp/upload_file.svg?raw';
import { useAtomValue } from 'jotai';
import { Suspense } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import { profilesActionProvider } from '../../actions/profiles/profiles-action.ts';
import { isUrl } from '../../common/http/url.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { useDialogs } from '../../widgets/dialog/dialogs.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { ListView } from '../../widgets/list/Section.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';

/**
 * The scan page's module is imported on demand, which is why `scan` wraps it in `Suspense`.
 */
const ScanPage = onDemand(async () => (await import('../ScanPage.tsx')).ScanPage);

/**
 * Scanning and typing both yield a URL that ends in `add`; the file row bypasses it and leaves
 * everything to the profiles action.
 */
export function AddProfileView() {
  const texts = useAppLocalizations();
  const show = useShow();
  const { ask } = useDialogs();
  const profiles = useAtomValue(profilesActionProvider);

  // Undefined means that the page or dialog was closed without an answer, and then nothing is
  // added.
  const add = async (url: string | undefined) => {
    if (url !== undefined) await profiles.addProfileFromUrl(url);
  };
  // Resolves with the text that the scan page closes with. `Suspense` has no fallback, so the page
  // stays blank until the module has loaded.
  const scan = () => {
    const content = (
      <Suspense>
        <ScanPage />
      </Suspense>
    );
    return show<string>({ surface: 'page', content });
  };
  // Resolves with the entered URL, which the validator below has to accept first.
  const askUrl = () =>
    ask({
      title: texts.importFromURL,
      label: texts.url,
      value: '',
      validatesWhenLeft: true,
      // Returns the message to show, or undefined if the text is fine. The empty case comes first
      // to get its own message: an empty field gives `emptyTip`, while `abc` gives `urlTip`.
      validator: (text) => {
        if (text === '') return texts.emptyTip('');
        return isUrl(text) ? undefined : texts.urlTip('');
      },
    });
  return (
    <AdaptiveSheetScaffold title={texts.addProfile}>
      <ListView>
        <ListItem
          leading={<Icon svg={qrCodeIcon} />}
          title={texts.qrcode}
          subtitle={texts.qrcodeDesc}
          onPressed={() => void scan().then(add)}
        />
        <ListItem
          leading={<Icon svg={fileIcon} />}
          title={texts.file}
          subtitle={texts.fileDesc}
          onPressed={() => void profiles.addProfileFromFile()}
        />
        <ListItem
          leading={<Icon svg={urlIcon} />}
          title={texts.url}
          subtitle={texts.urlDesc}
          onPressed={() => void askUrl().then(add)}
        />
      </ListView>
    </AdaptiveSheetScaffold>
  );
}
