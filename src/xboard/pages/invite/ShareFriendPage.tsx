/** The download addresses to copy and send to friends. */
import infoIcon from '@material-design-icons/svg/outlined/info.svg?raw';
import brokenLinkIcon from '@material-design-icons/svg/round/link_off.svg?raw';
import { shareLinkProvider } from '../../panel/account-data.ts';
import type { XbShareLink } from '../../panel/models.ts';
import { XbLoadedView } from '../../widgets/XbAsyncView.tsx';
import { XbBrandScaffold, XbScrollView } from '../../widgets/XbBrandScaffold.tsx';
import { XbInfoCard } from '../../widgets/XbCard.tsx';
import { XbEmptyState } from '../../widgets/XbEmptyState.tsx';
import { XbShareLinksCard } from './XbShareLinksCard.tsx';
import css from './ShareFriendPage.module.css';

/**
 * The share link is the whole content here, so its atom is the source itself and its failure fills
 * the page with an error and a retry. InviteCommissionPage treats the same failure as a missing
 * card.
 */
export function ShareFriendPage() {
  return (
    <XbBrandScaffold title="分享好友">
      <XbLoadedView source={shareLinkProvider} errorFallback="加载分享地址失败" skeleton="list" canPull>
        {(link) => <Addresses link={link} />}
      </XbLoadedView>
    </XbBrandScaffold>
  );
}

function Addresses({ link }: { link: XbShareLink }) {
  // A link that is not enabled is a successful answer and no error, so it gets an empty state
  // instead of the error view.
  if (!link.enabled)
    return (
      <XbEmptyState
        icon={brokenLinkIcon}
        title="暂无分享地址"
        message="管理员尚未配置分享落地页，请稍后再试。"
      />
    );
  // No invite code is passed to the card, so the copied message ends after the advice to use a
  // browser.
  return (
    <XbScrollView>
      <div className={css.column}>
        <XbShareLinksCard link={link} />
        <XbInfoCard
          icon={infoIcon}
          text="复制链接发给好友，好友通过链接下载安装客户端，包括 Windows、iOS、Android、Mac、Linux 平台的各种客户端。"
        />
      </div>
    </XbScrollView>
  );
}
