/** The brand, the versions, the update check and the links to the legal documents. */
import checkIcon from '@material-design-icons/svg/outlined/check_circle.svg?raw';
import documentIcon from '@material-design-icons/svg/outlined/description.svg?raw';
import errorIcon from '@material-design-icons/svg/outlined/error_outline.svg?raw';
import gavelIcon from '@material-design-icons/svg/outlined/gavel.svg?raw';
import shieldIcon from '@material-design-icons/svg/outlined/shield.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { versionTexts, xboardConfig } from '../../config.ts';
import { availableUpdateProvider, xboardSdkProvider } from '../../state.ts';
import { updateServiceProvider } from '../../updates/update-check.ts';
import { useSubmitGuard } from '../../widgets/guards.ts';
import { pushXbPage, XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { XbListCard, XbListRow } from '../../widgets/XbListCard.tsx';
import { disclaimer, privacy, terms } from './legal-texts.ts';
import { LegalPage } from './LegalPage.tsx';
import { showXbUpdateDialog } from './open-update.tsx';
import css from './XbAboutPage.module.css';

/**
 * The order here is the order on the page. Titles serve as list keys, so no two documents may
 * share one.
 */
const legalRows = [
  { icon: gavelIcon, document: disclaimer },
  { icon: documentIcon, document: terms },
  { icon: shieldIcon, document: privacy },
];

/**
 * Puts the static brand and version texts around two independent parts: `CheckButton`, which
 * reports its result by dialog or toast, and the notice below it, which follows shared state.
 */
export function XbAboutPage() {
  const navigator = useNavigator();
  // Subscribes to the atom, so the notice appears or goes as soon as the shared value changes,
  // whatever the button is doing.
  const update = useAtomValue(availableUpdateProvider);
  return (
    <XbBrandScaffold title="关于" maxWidth={480}>
      <XbScrollView>
        <div className={css.column}>
          <div className={css.logo} aria-hidden>
            M
          </div>
          <h2 className={css.brand}>{xboardConfig().brandName}</h2>
          <p className={css.version}>{versionTexts.app}</p>
          <p className={css.core}>内核 {versionTexts.core}</p>
          <CheckButton />
          {update && <p className={css.pill}>🎉 有新版本啦</p>}
          <div className={css.legal}>
            <XbListCard>
              {legalRows.map(({ icon, document }) => (
                <XbListRow
                  key={document.title}
                  icon={icon}
                  title={document.title}
                  onPressed={() => void pushXbPage(navigator, <LegalPage document={document} />)}
                />
              ))}
            </XbListCard>
          </div>
        </div>
      </XbScrollView>
    </XbBrandScaffold>
  );
}

/**
 * Runs a check on demand. `guardSubmit` wraps the whole of `check`, and `submitting` drives the
 * busy look of the button until the response is in.
 */
function CheckButton() {
  // The store is read inside `check` instead of through a subscription, so each press sees the
  // values of that moment and the button does not render again when they change.
  const store = useStore();
  const navigator = useNavigator();
  const route = useRoute();
  const { submitting, guardSubmit } = useSubmitGuard();

  // Ends in one of four ways: a hint that the service is not ready, the update dialog, a toast
  // that the version is current, or a failure toast. The last branch takes every result kind that
  // the two before it do not name.
  async function check() {
    // Without an SDK the check is not even started, and the user gets a different text from that
    // of a failed check.
    if (!store.get(xboardSdkProvider)) return void XbCenterToast.show('服务未就绪，请稍后再试');
    const result = await store.get(updateServiceProvider).check();
    // The user may have left during the request. Going on would open a dialog or toast over
    // whatever page is shown by then.
    if (!route?.isOpen) return;
    // Hands over the update from this very result, so the dialog does not depend on the shared
    // atom having been refreshed.
    if (result.$kind === 'UpdateAvailable') showXbUpdateDialog(navigator, result.update);
    else if (result.$kind === 'UpdateNotAvailable') XbCenterToast.show('已是最新版本 ✓', { icon: checkIcon });
    else XbCenterToast.show('检查失败，请稍后重试', { icon: errorIcon });
  }

  return (
    <div className={css.check}>
      <XbButton isWide isBusy={submitting} onPressed={() => void guardSubmit(check)}>
        检查更新
      </XbButton>
    </div>
  );
}
