/** General application settings. */
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { appSettingProvider } from '../../providers/settings.ts';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { SwitchSetting } from '../../widgets/list/setting-rows.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';

/**
 * The rows below each bind to one property of this settings object through field(). That is why
 * the view has no state, handlers or save button of its own, unlike the access control page, which
 * edits a copy.
 */
const setting = appSettingProvider;

/**
 * A row is tied to its setting only by the key given to field(), and the texts do not always share
 * that name: `hidden` is labelled with `exclude`, and `openLogs` with `logcat`. Search for the
 * key, not the label, when tracing a switch to the code that uses it. To add a switch, the
 * settings object needs the property first, then the row needs a title and a subtitle in the
 * localizations.
 */
export function ApplicationSettingView() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.application}>
      <ListView>
        <Section>
          <SwitchSetting
            field={field(setting, 'minimizeOnExit')}
            title={texts.minimizeOnExit}
            subtitle={texts.minimizeOnExitDesc}
          />
          <SwitchSetting
            field={field(setting, 'autoRun')}
            title={texts.autoRun}
            subtitle={texts.autoRunDesc}
          />
          <SwitchSetting
            field={field(setting, 'hidden')}
            title={texts.exclude}
            subtitle={texts.excludeDesc}
          />
          <SwitchSetting
            field={field(setting, 'isAnimateToPage')}
            title={texts.tabAnimation}
            subtitle={texts.tabAnimationDesc}
          />
          <SwitchSetting
            field={field(setting, 'openLogs')}
            title={texts.logcat}
            subtitle={texts.logcatDesc}
          />
          <SwitchSetting
            field={field(setting, 'closeConnections')}
            title={texts.autoCloseConnections}
            subtitle={texts.autoCloseConnectionsDesc}
          />
          <SwitchSetting
            field={field(setting, 'onlyStatisticsProxy')}
            title={texts.onlyStatisticsProxy}
            subtitle={texts.onlyStatisticsProxyDesc}
          />
          <SwitchSetting
            field={field(setting, 'crashlytics')}
            title={texts.crashlytics}
            subtitle={texts.crashlyticsTip}
          />
          <SwitchSetting
            field={field(setting, 'autoCheckUpdate')}
            title={texts.autoCheckUpdate}
            subtitle={texts.autoCheckUpdateDesc}
          />
        </Section>
      </ListView>
    </CommonScaffold>
  );
}
