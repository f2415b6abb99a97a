/** Names the kind of a group, and explains it on a tap. */
import boltIcon from '@material-design-icons/svg/round/bolt.svg?raw';
import helpIcon from '@material-design-icons/svg/round/help_outline.svg?raw';
import hubIcon from '@material-design-icons/svg/round/hub.svg?raw';
import linkIcon from '@material-design-icons/svg/round/link.svg?raw';
import swapIcon from '@material-design-icons/svg/round/swap_horiz.svg?raw';
import touchIcon from '@material-design-icons/svg/round/touch_app.svg?raw';
import type { GroupType } from '../../../models/proxies.ts';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbInfoSheet } from '../../widgets/XbInfoSheet.tsx';
import { showXbSheet } from '../../widgets/XbSheet.tsx';
import css from './GroupKindChip.module.css';

/**
 * Keyed by the group type of the proxy models, so a type added there needs an entry here before
 * this compiles. The code and label make up the chip, while the icon and description are used in
 * the sheet.
 */
const kinds: Record<GroupType, { code: string; label: string; icon: string; description: string }> = {
  URLTest: {
    code: 'url-test',
    label: '自动选择低延迟节点',
    icon: boltIcon,
    description:
      '自动测速，始终用延迟最低的节点；也可手动点定某个节点锁定（再点一次「自动」恢复）。日常推荐。',
  },
  Selector: {
    code: 'selector',
    label: '手动选择节点',
    icon: touchIcon,
    description: '手动选择，点哪个用哪个，不会自动切换。',
  },
  Fallback: {
    code: 'fallback',
    label: '故障转移',
    icon: swapIcon,
    description: '故障转移：按顺序优先用靠前的节点，当前不可用时自动跳到下一个；也可手动锁定。',
  },
  LoadBalance: {
    code: 'load-balance',
    label: '负载均衡',
    icon: hubIcon,
    description: '负载均衡：流量由系统在组内多个节点间自动分摊，无需也无法手动指定单个节点。',
  },
  Relay: {
    code: 'relay',
    label: '链式中转',
    icon: linkIcon,
    description: '链式中转：多个节点串成固定链路（入口→中转→出口），链路固定，不能单独选某个节点。',
  },
};

/**
 * The chip joins code and label, so a Relay group starts with relay and has its label in brackets.
 * The help icon on it is the same for all kinds; the kind's own icon waits in the sheet.
 */
export function GroupKindChip({ kind }: { kind: GroupType }) {
  const navigator = useNavigator();
  const { code, label, icon, description } = kinds[kind];
  // Runs on a tap and opens the sheet without waiting for it to close.
  const explain = () => {
    // XbInfoSheet takes a list, so the one kind is wrapped in an array. The sheet explains the
    // tapped group's kind and not the other four.
    const items = [{ icon, title: code, description }];
    void showXbSheet(navigator, <XbInfoSheet title="线路分组类型说明" subtitle={code} items={items} />);
  };
  return (
    <button type="button" className={css.kind} aria-haspopup="dialog" onClick={explain}>
      <span>{`${code}(${label})`}</span>
      <Icon svg={helpIcon} size={14} />
    </button>
  );
}
