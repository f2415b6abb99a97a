/** The app's own pages that the shell's settings lead to. Each is loaded when it is opened. */
import appsIcon from '@material-design-icons/svg/filled/apps.svg?raw';
import ballotIcon from '@material-design-icons/svg/outlined/ballot.svg?raw';
import buildIcon from '@material-design-icons/svg/outlined/build.svg?raw';
import cloudSyncIcon from '@material-design-icons/svg/outlined/cloud_sync.svg?raw';
import editIcon from '@material-design-icons/svg/outlined/edit.svg?raw';
import paletteIcon from '@material-design-icons/svg/outlined/palette.svg?raw';
import applicationIcon from '@material-design-icons/svg/outlined/settings_applications.svg?raw';
import storageIcon from '@material-design-icons/svg/outlined/storage.svg?raw';
import timelineIcon from '@material-design-icons/svg/outlined/view_timeline.svg?raw';
import type { ComponentType } from 'react';
import { onDemand } from '../../../common/on-demand.ts';

/**
 * One row of the settings list together with the page that it opens.
 */
export interface AppPage {
  /**
   * Serves as the row's text, the title of the error notice and the React key, so it must be
   * unique within its group. The test of the settings page also expects it as the heading of the
   * opened page.
   */
  title: string;
  subtitle: string;
  /**
   * The SVG source itself and not a URL, because the icons are imported with `?raw`.
   */
  icon: string;
  /**
   * Rendered without props. It is created once, when this module loads, so React sees the same
   * component at every render. Created during a render, it would be mounted anew each time and
   * lose its state.
   */
  View: ComponentType;
}

/**
 * The keys are the headings shown above the groups, and their order here is the order on screen. A
 * key that looks like a whole number would break this, since JavaScript puts such keys first. The
 * paths stand as literals inside the callbacks so that the bundler can split each page off, and
 * each callback picks the named export that is the component. A new entry needs no other change to
 * appear, but the test of the settings page lists the nine titles by hand.
 */
export const appPageGroups: Readonly<Record<string, readonly AppPage[]>> = {
  更多: [
    {
      title: '请求',
      subtitle: '查看最近请求记录',
      icon: timelineIcon,
      View: onDemand(async () => (await import('../../../views/activity/RequestsView.tsx')).RequestsView),
    },
    {
      title: '连接',
      subtitle: '查看当前连接数据',
      icon: ballotIcon,
      View: onDemand(
        async () => (await import('../../../views/activity/ConnectionsView.tsx')).ConnectionsView,
      ),
    },
    {
      title: '资源',
      subtitle: '外部资源相关信息',
      icon: storageIcon,
      View: onDemand(async () => (await import('../../../views/config/ResourcesView.tsx')).ResourcesView),
    },
  ],
  设置: [
    {
      title: '主题',
      subtitle: '设置深色模式，调整色彩',
      icon: paletteIcon,
      View: onDemand(async () => (await import('../../../views/tools/ThemeView.tsx')).ThemeView),
    },
    {
      title: '备份与恢复',
      subtitle: '通过 WebDAV 或文件同步数据',
      icon: cloudSyncIcon,
      View: onDemand(
        async () => (await import('../../../views/tools/BackupAndRestore.tsx')).BackupAndRestore,
      ),
    },
    {
      title: '访问控制',
      subtitle: '按应用分流（仅 Android）',
      icon: appsIcon,
      View: onDemand(async () => (await import('../../../views/tools/AccessView.tsx')).AccessView),
    },
    {
      title: '基本配置',
      subtitle: '全局修改基本配置',
      icon: editIcon,
      View: onDemand(async () => (await import('../../../views/config/ConfigView.tsx')).ConfigView),
    },
    {
      title: '进阶配置',
      subtitle: '提供多样化配置',
      icon: buildIcon,
      View: onDemand(
        async () => (await import('../../../views/config/AdvancedConfigView.tsx')).AdvancedConfigView,
      ),
    },
    {
      title: '应用程序',
      subtitle: '修改应用程序相关设置',
      icon: applicationIcon,
      View: onDemand(
        async () => (await import('../../../views/tools/ApplicationSettingView.tsx')).ApplicationSettingView,
      ),
    },
  ],
};
