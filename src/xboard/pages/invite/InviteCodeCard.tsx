/** The user's invite code, with a button that copies it. */
import bulbIcon from '@material-design-icons/svg/outlined/lightbulb.svg?raw';
import checkIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import ticketIcon from '@material-design-icons/svg/round/confirmation_number.svg?raw';
import copyIcon from '@material-design-icons/svg/round/content_copy.svg?raw';
import { Icon } from '../../../widgets/Icon.tsx';
import { copyText } from '../../widgets/copy-text.ts';
import { XbButton } from '../../widgets/XbButton.tsx';
import { XbCard, XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbIconBadge } from '../../widgets/XbListCard.tsx';
import css from './InviteCodeCard.module.css';

/**
 * The code is null until the panel has one for the account. Until then the badge is left out, a
 * placeholder stands where the code goes, and the button gets no handler, which disables it.
 */
export function InviteCodeCard({ code }: { code: string | null }) {
  // The handler is created only when there is a code, so copyText gets a real string here. Its
  // second argument is the message shown after a successful copy; this button copies the bare
  // code, while the rows of XbShareLinksCard copy it inside a longer message.
  return (
    <section>
      <XbGroupLabel text="我的邀请码" />
      <XbCard>
        <div className={css.header}>
          <XbIconBadge icon={ticketIcon} size={30} radius={9} iconSize={17} />
          我的邀请码
          {code && (
            <span className={css.valid}>
              <Icon svg={checkIcon} size={13} />
              已生效
            </span>
          )}
        </div>
        <div className={css.row}>
          <code>{code ?? '生成中…'}</code>
          <XbButton icon={copyIcon} onPressed={code ? () => copyText(code, '邀请码已复制') : undefined}>
            复制
          </XbButton>
        </div>
        <p className={css.hint}>
          <Icon svg={bulbIcon} size={15} />
          该邀请码可以无限次使用
        </p>
      </XbCard>
    </section>
  );
}
