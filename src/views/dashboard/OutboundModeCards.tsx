/** Cards: outbound mode as radio buttons or as a segmented control. */
import splitIcon from '@material-design-icons/svg/filled/call_split.svg?raw';
import { useAtomValue } from 'jotai';
import { useId } from 'react';
import { setupActionProvider } from '../../actions/setup-action.ts';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { Mode } from '../../models/core-settings.ts';
import { patchBraskConfigProvider } from '../../providers/settings.ts';
import { CommonTabBar } from '../../widgets/control/CommonTabBar.tsx';
import { RadioItem } from '../../widgets/list/ListItem.tsx';
import { DashboardCard } from './DashboardCard.tsx';
import css from './OutboundModeCards.module.css';

/**
 * Sets the order of the choices in both cards. Each name is also the key of its label in `texts`,
 * so a new mode needs a text of the same name.
 */
const modes: readonly Mode[] = ['rule', 'global', 'direct'];

/**
 * Both cards read the mode from the same setting, so a change in one shows in the other. Changes
 * go through the setup action and not straight into the setting.
 */
function useMode() {
  // `field` runs on every render, and jotai compares atoms by identity, so equal arguments must
  // give back the same atom.
  const mode = useAtomValue(field(patchBraskConfigProvider, 'mode'));
  const setup = useAtomValue(setupActionProvider);
  return [mode, (next: Mode) => setup.changeMode(next)] as const;
}

export function OutboundMode() {
  const [mode, changeMode] = useMode();
  const texts = useAppLocalizations();
  // A fresh id for each mounted card keeps its radio buttons apart from those of another instance.
  const group = useId();
  return (
    <DashboardCard rows={2} info={{ icon: splitIcon, label: texts.outboundMode }}>
      <div className={css.modes} role="radiogroup" aria-label={texts.outboundMode}>
        {modes.map((each) => (
          <RadioItem
            key={each}
            group={group}
            title={texts[each]}
            titleGap={8}
            minPadding={0}
            minHeight={0}
            isSelected={each === mode}
            onSelected={() => changeMode(each)}
          />
        ))}
      </div>
    </DashboardCard>
  );
}

/**
 * Has no header, so the outbound mode text only serves as the label of the tab bar.
 */
export function OutboundModeV2() {
  const [mode, changeMode] = useMode();
  const texts = useAppLocalizations();
  return (
    <DashboardCard rows={1}>
      <div className={css.switch} data-mode={mode}>
        <CommonTabBar
          label={texts.outboundMode}
          segments={modes.map((each) => [each, texts[each]] as const)}
          value={mode}
          onChanged={changeMode}
        />
      </div>
    </DashboardCard>
  );
}
