/** Picks the override script of a profile. */
import { useAtomValue, useSetAtom } from 'jotai';
import { useId } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useShow } from '../../navigation/NavigatorView.tsx';
import { profileProvider } from '../../providers/current-profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { scriptsProvider } from '../../providers/database/scripts.ts';
import { CommonCard } from '../../widgets/card/CommonCard.tsx';
import { InfoHeader } from '../../widgets/card/InfoHeader.tsx';
import { MoreActionButton } from '../../widgets/list/CommonSelectedListItem.tsx';
import { RadioItem } from '../../widgets/list/ListItem.tsx';
import { ScriptsView } from '../config/ScriptsView.tsx';
import { useProfileId } from './ProfileIdProvider.tsx';
import css from './ScriptContent.module.css';

/**
 * Must be rendered inside a `ProfileIdProvider`, since `useProfileId` throws without one.
 */
export function ScriptContent() {
  const texts = useAppLocalizations();
  const profileId = useProfileId();
  // One name shared by the radio rows, unique to this instance of the component, so two instances
  // cannot mix their groups.
  const group = useId();
  const show = useShow();
  const scripts = useAtomValue(scriptsProvider);
  // Undefined while the profile is not available, and null once a script has been deselected.
  // Neither equals a script id, so in both cases no row is selected.
  const chosen = useAtomValue(profileProvider(profileId))?.scriptId;
  // `toggle` compares with the profile handed to the callback, not with `chosen` from the last
  // render. With script 5n stored, pressing 5n stores null and pressing 7n stores 7n.
  const updateProfile = useSetAtom(Profiles.updateProfile);
  /** Selecting the current script deselects it. */
  const toggle = (id: bigint) =>
    void updateProfile(profileId, (profile) => ({
      ...profile,
      scriptId: profile.scriptId === id ? null : id,
    }));
  // Until the scripts have been read, the group is rendered without rows, while the button that
  // leads to the scripts page is already usable.
  return (
    <section className={css.content}>
      <InfoHeader info={{ label: texts.overrideScript }} />
      <div role="radiogroup" aria-label={texts.overrideScript}>
        {scripts?.map(({ id, label }) => (
          <div key={String(id)} className={css.script}>
            <CommonCard type="filled" radius={18}>
              <RadioItem
                group={group}
                title={<span className={css.label}>{label}</span>}
                isSelected={id === chosen}
                onSelected={() => toggle(id)}
              />
            </CommonCard>
          </div>
        ))}
      </div>
      <MoreActionButton
        label={texts.goToConfigureScript}
        onPressed={() => void show({ surface: 'page', content: <ScriptsView /> })}
      />
    </section>
  );
}
