/** Selects a profile's override type and shows the settings for that type. */
import customIcon from '@material-design-icons/svg/filled/dashboard_customize.svg?raw';
import scriptIcon from '@material-design-icons/svg/filled/rocket.svg?raw';
import standardIcon from '@material-design-icons/svg/filled/stars.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import type { ReactNode } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { OverwriteType } from '../../models/overwrite.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { overwriteTypeProvider, profileProvider } from '../../providers/current-profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { SettingInfoCard } from '../../widgets/card/CommonCard.tsx';
import { InfoHeader } from '../../widgets/card/InfoHeader.tsx';
import { Button } from '../../widgets/control/Button.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { PreviewProfileView } from '../profiles/PreviewProfileView.tsx';
import { useApplyWhenClosed } from '../use-apply-when-closed.ts';
import { CustomContent } from './CustomContent.tsx';
import { ProfileIdProvider, useProfileConfig } from './ProfileIdProvider.tsx';
import { StandardContent } from './rules/StandardContent.tsx';
import { ScriptContent } from './ScriptContent.tsx';
import css from './OverwriteView.module.css';

/**
 * The elements are created once, when the module loads, and carry no props. `ScriptContent` learns
 * which profile it edits from `useProfileId`, so an entry of this map must be rendered below a
 * `ProfileIdProvider`. The `Record` type makes a type without content a compile error.
 */
const contents: Record<OverwriteType, ReactNode> = {
  standard: <StandardContent />,
  script: <ScriptContent />,
  custom: <CustomContent />,
};

/**
 * Keeps no selection state of its own. The type is read from `overwriteTypeProvider`, and
 * `TypeChoice` writes a new one to the profile through `Profiles.updateProfile`.
 */
export function OverwriteView({ profileId }: { profileId: bigint }) {
  const texts = useAppLocalizations();
  const show = useShow();
  const profile = useAtomValue(profileProvider(profileId));
  const type = useAtomValue(overwriteTypeProvider(profileId));
  useApplyWhenClosed();
  // Does nothing while the profile is not available, because `PreviewProfileView` is given the
  // profile itself and not its id.
  const preview = () =>
    profile && void show({ surface: 'page', content: <PreviewProfileView profile={profile} /> });
  return (
    <CommonScaffold
      title={texts.override}
      actions={
        <Button type="filled" isCompact onPressed={preview}>
          {texts.preview}
        </Button>
      }
    >
      <div className={css.page}>
        <ProfileIdProvider profileId={profileId}>
          <TypeChoice profileId={profileId} type={type} />
          <LoadedConfig />
          {contents[type]}
        </ProfileIdProvider>
      </div>
    </CommonScaffold>
  );
}

/** Keeps the configuration loaded for the pages opened from here. */
function LoadedConfig() {
  // This needs a component of its own: the hook reads the profile id from context and throws
  // outside a `ProfileIdProvider`, and `OverwriteView` sits above the provider that it renders.
  // Staying mounted keeps the subscription to the configuration atom, whichever type is selected.
  useProfileConfig();
  return null;
}

function TypeChoice({ profileId, type }: { profileId: bigint; type: OverwriteType }) {
  const texts = useAppLocalizations();
  const updateProfile = useSetAtom(Profiles.updateProfile);
  // Built during rendering because the labels depend on the current language. An entry for each
  // type means that the lookups by `name` and by `type` below cannot miss.
  const looks: Record<OverwriteType, { icon: string; label: string; description: string }> = {
    standard: { icon: standardIcon, label: texts.standard, description: texts.standardModeDesc },
    script: { icon: scriptIcon, label: texts.script, description: texts.scriptModeDesc },
    custom: {
      icon: customIcon,
      label: texts.overwriteTypeCustom,
      description: texts.overwriteTypeCustomDesc,
    },
  };
  // The cards show only icon and label; the paragraph under them describes the selected type. A
  // press spreads the profile passed to the callback, so its other fields, such as `scriptId`,
  // survive a change of type.
  return (
    <section>
      <InfoHeader info={{ label: texts.overrideMode }} />
      <div className={css.types} role="group" aria-label={texts.overrideMode}>
        {OverwriteType.names.map((name) => (
          <div key={name} className={css.type}>
            <SettingInfoCard
              info={looks[name]}
              isSelected={name === type}
              onPressed={() =>
                void updateProfile(profileId, (profile) => ({ ...profile, overwriteType: name }))
              }
            />
          </div>
        ))}
      </div>
      <p className={css.description}>{looks[type].description}</p>
    </section>
  );
}
