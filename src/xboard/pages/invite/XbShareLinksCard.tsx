/** The download addresses under their caption, each with a button that copies a message for a friend. */
import copyIcon from '@material-design-icons/svg/round/content_copy.svg?raw';
import linkIcon from '@material-design-icons/svg/round/link.svg?raw';
import type { XbShareLink } from '../../panel/models.ts';
import { copyText } from '../../widgets/copy-text.ts';
import { XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbIconBadge, XbListCard, XbListRow } from '../../widgets/XbListCard.tsx';
import css from './XbShareLinksCard.module.css';

/**
 * Without an invite code the rows copy only the address and the advice. The backup row appears
 * only if its address is not empty, while the primary row is there in either case.
 */
export function XbShareLinksCard({
  link,
  inviteCode = null,
}: {
  link: XbShareLink;
  inviteCode?: string | null;
}) {
  return (
    <section className={css.links}>
      <XbGroupLabel text="分享链接 · 复制下载各种平台的客户端" />
      <XbListCard>
        <LinkRow label="主要地址" url={link.primaryUrl} inviteCode={inviteCode} />
        {link.backupUrl && <LinkRow label="备用地址" url={link.backupUrl} inviteCode={inviteCode} />}
      </XbListCard>
    </section>
  );
}

function LinkRow({ label, url, inviteCode }: { label: string; url: string; inviteCode: string | null }) {
  // Builds the message at the moment of the click: two lines, or three with an invite code.
  function copy() {
    const lines = [
      `下载地址：${url}`,
      '温馨提示：请勿在微信 / QQ 等 App 内直接打开，请复制链接到浏览器中打开下载。',
    ];
    if (inviteCode) lines.push(`注册时填写我的邀请码：${inviteCode}`);
    // The confirmation tells what was copied. With a code it mentions link and code; without one
    // it names the row, as in 已复制主要地址.
    copyText(lines.join('\n'), inviteCode ? '已复制下载链接与邀请码' : `已复制${label}`);
  }
  // The button shows nothing but an icon, so the aria-label is its only name for screen readers.
  // It contains the row's label because two such buttons can stand on one page.
  const copyButton = (
    <button type="button" className={css.copy} aria-label={`复制${label}`} onClick={copy}>
      <XbIconBadge icon={copyIcon} size={40} radius={11} iconSize={18} />
    </button>
  );
  return <XbListRow icon={linkIcon} title={label} trailing={copyButton} />;
}
