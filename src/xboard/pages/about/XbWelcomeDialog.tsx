/** The first-run dialog: three privacy points, and the question whether the user agrees. */
import lockIcon from '@material-design-icons/svg/outlined/lock.svg?raw';
import globeIcon from '@material-design-icons/svg/outlined/public.svg?raw';
import verifiedIcon from '@material-design-icons/svg/outlined/verified_user.svg?raw';
import type { Navigator } from '../../../navigation/navigator.ts';
import { useNavigator, useRoute } from '../../../navigation/NavigatorView.tsx';
import { pushXbPage } from '../../widgets/XbBrandScaffold.tsx';
import { XbDialogActions } from '../../widgets/XbConfirm.tsx';
import { showXbDialog } from '../../widgets/XbDialog.tsx';
import { XbIconBadge } from '../../widgets/XbListCard.tsx';
import { privacy, terms, type LegalDocument } from './legal-texts.ts';
import { LegalPage } from './LegalPage.tsx';
import css from './XbWelcomeDialog.module.css';

/**
 * Rendered in this order. The title doubles as the React key, so two points must not share one.
 * The storage location is also stated in the privacy policy, and both have to change together.
 */
const points = [
  {
    icon: lockIcon,
    title: '安全加密',
    text: '采用业界标准的加密传输协议，为你的网络连接建立安全隧道，有效防止数据在传输过程中被窃听或篡改。',
  },
  {
    icon: globeIcon,
    title: '数据存于海外新加坡',
    text: '你的账号与订阅数据存储在位于新加坡的服务器，遵循新加坡《个人数据保护法》(PDPA) 等当地数据保护标准妥善保管。',
  },
  {
    icon: verifiedIcon,
    title: '最小化收集',
    text: '我们仅收集为你提供服务所必需的信息（如邮箱、订阅与订单记录），并采取加密等技术措施保护你的数据安全。',
  },
];

/** True only if the user agreed; going back counts as declining. */
export const showXbWelcomeDialog = async (navigator: Navigator) =>
  (await showXbDialog<boolean>(navigator, <XbWelcomeDialog />, { isDismissible: false, maxWidth: 420 })) ===
  true;

/**
 * Confirming closes the route with `true`, the only value this component passes. Any other way out
 * leaves the result different from `true`, which `showXbWelcomeDialog` turns into false.
 */
function XbWelcomeDialog() {
  // The heading carries the route's id, which ties the dialog to its visible title. Outside a
  // route there is no id, and confirming does nothing.
  const route = useRoute();
  return (
    <div className={css.dialog}>
      <h2 id={route?.id}>欢迎使用</h2>
      <p className={css.subtitle}>使用前，请了解以下隐私与安全说明</p>
      {/* Focusable, so that it can be scrolled by keyboard on a short screen. */}
      <ul className={css.points} tabIndex={0}>
        {points.map(({ icon, title, text }) => (
          <li key={title}>
            <XbIconBadge icon={icon} size={40} radius={12} iconSize={21} />
            <div>
              <h3>{title}</h3>
              <p>{text}</p>
            </div>
          </li>
        ))}
      </ul>
      <p className={css.consent}>
        继续使用即表示你已阅读并同意 <LegalLink document={terms} /> 与 <LegalLink document={privacy} />
      </p>
      <XbDialogActions
        costsNothing
        cancelLabel="退出"
        confirmLabel="同意并开始"
        onConfirm={() => route?.close(true)}
      />
    </div>
  );
}

/**
 * Opens a legal text on top of the dialog. The dialog's promise stays pending meanwhile, so
 * reading is neither agreeing nor declining. The label is the document's own title, so renaming a
 * document also renames its link, and the test finds the link by that name.
 */
function LegalLink({ document }: { document: LegalDocument }) {
  const navigator = useNavigator();
  const open = () => void pushXbPage(navigator, <LegalPage document={document} />);
  return (
    <button type="button" className={css.link} onClick={open}>
      {document.title}
    </button>
  );
}
