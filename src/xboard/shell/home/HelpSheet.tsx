/*
 * Explains either the proxy modes or the ways to take traffic over, with fixed texts chosen by
 * topic. HelpSheet looks the topic up in one table and leaves the layout to XbInfoSheet.
 */
import publicIcon from '@material-design-icons/svg/filled/public.svg?raw';
import lanIcon from '@material-design-icons/svg/filled/lan.svg?raw';
import boltIcon from '@material-design-icons/svg/round/bolt.svg?raw';
import shuffleIcon from '@material-design-icons/svg/round/shuffle.svg?raw';
import { XbInfoSheet } from '../../widgets/XbInfoSheet.tsx';

/**
 * Each entry has the shape that XbInfoSheet takes as props, apart from the title, which comes from
 * the button.
 */
const topics = {
  mode: {
    subtitle: '两种模式按需切换',
    items: [
      {
        icon: boltIcon,
        title: '智能模式',
        description:
          '国内网站与 App 直连、不绕路，访问更快更省流量；海外网站与 App 自动走 VPN 加密。绝大多数人用这个就好。',
      },
      {
        icon: publicIcon,
        title: '全局模式',
        description:
          '所有流量（含国内）都走 VPN 加密。国内访问会因此绕远、变慢，仅在需要全程加密或排查网络问题时临时开启。',
      },
    ],
  },
  takeover: {
    subtitle: '两种方式可同时开启，互补接管流量',
    items: [
      {
        icon: shuffleIcon,
        title: '系统代理',
        description:
          '为操作系统设置代理。浏览器等「遵循系统代理」的应用会走加密；不遵循代理的应用不受影响。无需管理员权限。日常推荐。',
      },
      {
        icon: lanIcon,
        title: '虚拟网卡 (TUN)',
        description:
          '创建虚拟网卡，在系统底层接管全部流量，兜底那些不遵循代理设置的应用。需要管理员 / Root 权限。',
      },
    ],
  },
};

export function HelpSheet({ topic, title }: { topic: keyof typeof topics; title: string }) {
  // The entry is spread after the title, so a title added to a topic itself would replace the one
  // passed in.
  return <XbInfoSheet title={title} {...topics[topic]} />;
}
