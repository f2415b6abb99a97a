/** Header of a group in the list: icon, name and selected proxy, with collapse, scroll-to-selected and delay test. */
import adjustIcon from '@material-design-icons/svg/filled/adjust.svg?raw';
import pingIcon from '@material-design-icons/svg/filled/network_ping.svg?raw';
import { useAtomValue } from 'jotai';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { Group } from '../../models/proxies.ts';
import { selectedProxyNameProvider } from '../../providers/proxies.ts';
import { proxiesStyleSettingProvider } from '../../providers/settings.ts';
import { useTheme } from '../../theme/Theme.tsx';
import { scaleByTextScale } from '../../theme/typography.ts';
import { CommonCard } from '../../widgets/card/CommonCard.tsx';
import { CommonTargetIcon } from '../../widgets/CommonTargetIcon.tsx';
import { IconButton } from '../../widgets/control/Button.tsx';
import { CommonExpandIcon } from '../../widgets/Icon.tsx';
import { useDelayTest } from './DelayTestButton.tsx';
import { getHeaderHeight } from './layout.ts';
import css from './GroupListHeader.module.css';

/** Vertical padding; must match GroupListHeader.module.css. */
const padding = 12;

interface GroupListHeaderProps {
  group: Group;
  isUnfolded: boolean;
  /**
   * Called on each press of the card, folded or not, so the parent decides which way to switch.
   */
  onFolded: () => void;
  onScrollToSelected: () => void;
}

/**
 * Keeps no fold state: isUnfolded comes from the parent and turns both the arrow and the two
 * action buttons on or off.
 */
export function GroupListHeader({ group, isUnfolded, onFolded, onScrollToSelected }: GroupListHeaderProps) {
  const texts = useAppLocalizations();
  const { iconStyle } = useAtomValue(proxiesStyleSettingProvider);
  const isBoxed = iconStyle === 'standard';
  // A name made only of spaces becomes empty after trimming, and the second line then shows the
  // group type alone, without the dot.
  const selected = useAtomValue(selectedProxyNameProvider(group.name))?.trim();
  // Each header has its own in-flight flag. A second press on the same group is ignored during its
  // test, while other groups can still be tested.
  const { test } = useDelayTest();
  const { textScale } = useTheme();
  const radius = scaleByTextScale(18, textScale);
  // What remains of the header height after the fixed padding above and below, less a margin that
  // grows with the text scale. For a height of 64 and margins that stay at 12 and 8, a boxed icon
  // gets 64 - 24 - 12 = 28 and a plain one 32.
  const iconSize = getHeaderHeight(textScale) - 2 * padding - scaleByTextScale(isBoxed ? 12 : 8, textScale);
  return (
    <CommonCard type="filled" radius={radius} label={group.name} isEntering onPressed={onFolded}>
      <div className={css.header}>
        {iconStyle !== 'none' && (
          <span className={css.icon} data-boxed={isBoxed || undefined}>
            <CommonTargetIcon src={group.icon} size={iconSize} />
          </span>
        )}
        <span className={css.texts}>
          <span className={css.name}>{group.name}</span>
          <span className={css.selected}>{selected ? `${group.type} · ${selected}` : group.type}</span>
        </span>
        {isUnfolded && (
          <span className={css.actions}>
            <IconButton icon={adjustIcon} label={texts.selected} isCompact onPressed={onScrollToSelected} />
            <IconButton
              icon={pingIcon}
              label={texts.delayTest}
              isCompact
              onPressed={() => void test(group)}
            />
          </span>
        )}
        <span className={css.fold}>
          <CommonExpandIcon isExpanded={isUnfolded} />
        </span>
      </div>
    </CommonCard>
  );
}
