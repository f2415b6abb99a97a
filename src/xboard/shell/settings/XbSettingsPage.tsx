/** The shell's settings: the way to the app's own pages, and the crash-report switch. */
import type { ReactNode } from 'react';
import { useNavigator } from '../../../navigation/NavigatorView.tsx';
import { CommonScaffold } from '../../../widgets/page/CommonScaffold.tsx';
import { useIsWideScreen } from '../../widgets/XbArea.tsx';
import { XbBrandScaffold } from '../../widgets/XbBrandScaffold.tsx';
import { XbGroupLabel } from '../../widgets/XbCard.tsx';
import { XbErrorBoundary } from '../../widgets/XbErrorBoundary.tsx';
import { XbListCard, XbListRow } from '../../widgets/XbListCard.tsx';
import { XbContentHeader } from '../XbContentHeader.tsx';
import { appPageGroups, type AppPage } from './app-pages.ts';
import { CrashReportRow } from './CrashReportRow.tsx';
import css from './XbSettingsPage.module.css';

/** As a page of its own. */
export function XbSettingsPage() {
  // Differs from the tab below only in its surroundings. Both show the same list, so a new row
  // belongs in `SettingsList`.
  return (
    <XbBrandScaffold title="设置">
      <SettingsList />
    </XbBrandScaffold>
  );
}

/** As a destination of the rail. */
export function XbSettingsTab() {
  return (
    <div className={css.tab}>
      <XbContentHeader title="设置" />
      <SettingsList />
    </div>
  );
}

function SettingsList() {
  const navigator = useNavigator();
  const isLarge = useIsWideScreen(600);
  // Not `pushXbPage` or `useShow`: these pages keep the app's colours.
  const open = ({ title, View }: AppPage) => {
    // A page that fails takes its own scaffold down with it, so the error notice gets a new one
    // with the same title.
    const frame = (notice: ReactNode) => <CommonScaffold title={title}>{notice}</CommonScaffold>;
    // The boundary is part of the pushed content and not placed around the list, so a page that
    // fails to load or render leaves the settings below it intact.
    const content = (
      <XbErrorBoundary frame={frame}>
        <View />
      </XbErrorBoundary>
    );
    // The result of the push is not used, and `void` marks that the promise is left alone on
    // purpose.
    void navigator.push({ surface: 'page', content });
  };
  // Groups and rows appear in the order in which `appPageGroups` lists them. The privacy group is
  // written out by hand, because its row is a switch with state of its own and opens no page.
  return (
    <div className={css.list}>
      {Object.entries(appPageGroups).map(([label, pages]) => (
        <Group key={label} label={label}>
          {pages.map((page) => (
            <XbListRow
              key={page.title}
              icon={page.icon}
              title={page.title}
              subtitle={page.subtitle}
              isLarge={isLarge}
              onPressed={() => open(page)}
            />
          ))}
        </Group>
      ))}
      <Group label="隐私">
        <CrashReportRow isLarge={isLarge} />
      </Group>
    </div>
  );
}

/**
 * One labelled card. It knows nothing of its rows, which lets page rows and the crash-report row
 * share it.
 */
function Group({ label, children }: { label: string; children: ReactNode }) {
  return (
    <section className={css.group}>
      <XbGroupLabel text={label} />
      <XbListCard>{children}</XbListCard>
    </section>
  );
}
