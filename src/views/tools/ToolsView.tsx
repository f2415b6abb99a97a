/** Links to the settings pages and to the pages that do not fit in the bar, plus the language picker. */
import themeIcon from '@material-design-icons/svg/filled/style.svg?raw';
import backupIcon from '@material-design-icons/svg/filled/cloud_sync.svg?raw';
import accessIcon from '@material-design-icons/svg/filled/view_list.svg?raw';
import configIcon from '@material-design-icons/svg/filled/edit.svg?raw';
import advancedIcon from '@material-design-icons/svg/filled/build.svg?raw';
import applicationIcon from '@material-design-icons/svg/filled/settings.svg?raw';
import disclaimerIcon from '@material-design-icons/svg/filled/gavel.svg?raw';
import developerIcon from '@material-design-icons/svg/filled/developer_board.svg?raw';
import aboutIcon from '@material-design-icons/svg/filled/info.svg?raw';
import languageIcon from '@material-design-icons/svg/outlined/language.svg?raw';
import { useAtom, useAtomValue } from 'jotai';
import { Suspense } from 'react';
import { systemActionProvider } from '../../actions/system-action.ts';
import { field } from '../../common/field.ts';
import { resolveLocale, supportedLocales, useAppLocalizations } from '../../l10n/localizations.ts';
import { showDisclaimer } from '../../navigation/messages.ts';
import { moreToolsSelectorStateProvider } from '../../providers/navigation.ts';
import { appSettingProvider } from '../../providers/settings.ts';
import { Icon } from '../../widgets/Icon.tsx';
import { ListItem } from '../../widgets/list/ListItem.tsx';
import { OpenItem, OptionsItem } from '../../widgets/list/OpenItem.tsx';
import { ListView, Section } from '../../widgets/list/Section.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { AdvancedConfigView } from '../config/AdvancedConfigView.tsx';
import { ConfigView } from '../config/ConfigView.tsx';
import { AboutView } from './AboutView.tsx';
import { AccessView } from './AccessView.tsx';
import { ApplicationSettingView } from './ApplicationSettingView.tsx';
import { BackupAndRestore } from './BackupAndRestore.tsx';
import { DeveloperView } from './DeveloperView.tsx';
import { morePages } from './more-pages.ts';
import { ThemeView } from './ThemeView.tsx';

/**
 * The sections are separate components so that each subscribes to its own atoms, and a change in
 * one does not by itself render the others.
 */
export function ToolsView() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.tools}>
      <ListView>
        <MoreSection />
        <SettingsSection />
        <OtherSection />
      </ListView>
    </CommonScaffold>
  );
}

function MoreSection() {
  const texts = useAppLocalizations();
  // The provider decides which pages are listed and in what order. This section only turns each
  // item into a row.
  const items = useAtomValue(moreToolsSelectorStateProvider);
  return (
    <Section title={texts.more}>
      {items.map(({ label, description }) => {
        // `label` serves as React key, as text key and as key into `morePages`. The cast silences
        // the type check, so every label the provider yields must have an entry there, or the
        // destructuring throws.
        const { icon, View } = morePages[label as keyof typeof morePages];
        // `Suspense` lets a view that is still loading suspend inside its own page instead of the
        // tools list. It has no fallback, so the page is blank until then. An item without a
        // description gets no subtitle.
        return (
          <OpenItem
            key={label}
            leading={<Icon svg={icon} />}
            title={texts[label]}
            subtitle={description && texts[description]}
            page={
              <Suspense>
                <View />
              </Suspense>
            }
          />
        );
      })}
    </Section>
  );
}

/**
 * The `page` props are only React elements. Creating them here does not run the views; that
 * happens when an element is rendered.
 */
function SettingsSection() {
  const texts = useAppLocalizations();
  return (
    <Section title={texts.settings}>
      <LocaleItem />
      <OpenItem
        leading={<Icon svg={themeIcon} />}
        title={texts.theme}
        subtitle={texts.themeDesc}
        page={<ThemeView />}
      />
      <OpenItem
        leading={<Icon svg={backupIcon} />}
        title={texts.backupAndRestore}
        subtitle={texts.backupAndRestoreDesc}
        page={<BackupAndRestore />}
      />
      <OpenItem
        leading={<Icon svg={accessIcon} />}
        title={texts.accessControl}
        subtitle={texts.accessControlDesc}
        page={<AccessView />}
      />
      <OpenItem
        leading={<Icon svg={configIcon} />}
        title={texts.basicConfig}
        subtitle={texts.basicConfigDesc}
        page={<ConfigView />}
      />
      <OpenItem
        leading={<Icon svg={advancedIcon} />}
        title={texts.advancedConfig}
        subtitle={texts.advancedConfigDesc}
        page={<AdvancedConfigView />}
      />
      <OpenItem
        leading={<Icon svg={applicationIcon} />}
        title={texts.application}
        subtitle={texts.applicationDesc}
        page={<ApplicationSettingView />}
      />
    </Section>
  );
}

/**
 * Offers the default entry first, followed by the supported locales. The row's subtitle and the
 * dialog's options share `textOf`, so both show the same names.
 */
function LocaleItem() {
  const texts = useAppLocalizations();
  const [stored, setLocale] = useAtom(field(appSettingProvider, 'locale'));
  // `null` means that no language was picked and must bypass `resolveLocale`. Any other stored
  // value is resolved first, because the result is used as a key into the texts and has to equal
  // one of the options to be shown as the current one.
  const locale = stored === null ? null : resolveLocale(stored);
  // Takes the same type as `locale`, so it covers `null` as well as the resolved locales.
  const textOf = (option: typeof locale) => (option === null ? texts.defaultText : texts[option]);
  // The chosen option is stored as it is, so picking the default entry writes `null` back.
  return (
    <OptionsItem
      leading={<Icon svg={languageIcon} />}
      title={texts.language}
      subtitle={textOf(locale)}
      dialog={{ title: texts.language, options: [null, ...supportedLocales], value: locale, textOf }}
      onChanged={setLocale}
    />
  );
}

function OtherSection() {
  const texts = useAppLocalizations();
  // Follows the setting live. The developer page has a switch for this same field, so turning it
  // off there removes the entry here.
  const isDeveloper = useAtomValue(field(appSettingProvider, 'developerMode'));
  const system = useAtomValue(systemActionProvider);
  // Opens the disclaimer again on request. Accepting it changes nothing here.
  const disclaim = async () => {
    // A falsy answer counts as a refusal and exits the app, so `showDisclaimer` must resolve to a
    // truthy value only on acceptance.
    if (!(await showDisclaimer())) system.exit();
  };
  // The disclaimer is a plain `ListItem` because it opens a dialog and acts on the answer, while
  // the other rows open a page.
  return (
    <Section title={texts.other}>
      <ListItem
        leading={<Icon svg={disclaimerIcon} />}
        title={texts.disclaimer}
        onPressed={() => void disclaim()}
      />
      {isDeveloper && (
        <OpenItem
          leading={<Icon svg={developerIcon} />}
          title={texts.developerMode}
          page={<DeveloperView />}
        />
      )}
      <OpenItem leading={<Icon svg={aboutIcon} />} title={texts.about} page={<AboutView />} />
    </Section>
  );
}
