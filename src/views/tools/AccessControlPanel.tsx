/** The access control settings sheet: allow or block mode, sort order and app filters. */
import allowIcon from '@material-design-icons/svg/filled/adjust.svg?raw';
import blockIcon from '@material-design-icons/svg/filled/block.svg?raw';
import defaultIcon from '@material-design-icons/svg/filled/sort.svg?raw';
import nameIcon from '@material-design-icons/svg/filled/sort_by_alpha.svg?raw';
import timeIcon from '@material-design-icons/svg/filled/timeline.svg?raw';
import { useAtom } from 'jotai';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { AccessControlMode, AccessSortType } from '../../models/access-control.ts';
import { accessControlStateProvider } from '../../providers/screen-state.ts';
import { SettingTextCard } from '../../widgets/card/CommonCard.tsx';
import { ListHeader, ListView } from '../../widgets/list/Section.tsx';
import { CardsSetting } from '../../widgets/list/setting-rows.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import css from './AccessControlPanel.module.css';

/**
 * This is the same atom that AccessView edits, not the stored setting. A choice made in the sheet
 * therefore changes the list on that page at once, but lasts only if the page is saved.
 */
const edited = accessControlStateProvider;
/**
 * Keyed by the values in AccessControlMode.names. A new mode needs an entry here and in `modes`
 * below, or its card has no icon or text.
 */
const modeIcons = { acceptSelected: allowIcon, rejectSelected: blockIcon };
const sortIcons = { none: defaultIcon, name: nameIcon, time: timeIcon };

export function AccessControlPanel() {
  const texts = useAppLocalizations();
  // The labels are built during render because they depend on the current language, unlike the
  // icons, which are fixed for the module.
  const modes = { acceptSelected: texts.whitelistMode, rejectSelected: texts.blacklistMode };
  const sorts = { none: texts.defaultText, name: texts.name, time: texts.time };
  return (
    <AdaptiveSheetScaffold title={texts.accessControlSettings}>
      <ListView>
        <CardsSetting
          isFirst
          field={field(edited, 'mode')}
          title={texts.mode}
          options={AccessControlMode.names}
          textOf={(mode) => modes[mode]}
          iconOf={(mode) => modeIcons[mode]}
        />
        <CardsSetting
          field={field(edited, 'sort')}
          title={texts.sort}
          options={AccessSortType.names}
          textOf={(sort) => sorts[sort]}
          iconOf={(sort) => sortIcons[sort]}
        />
        <section className={css.sources}>
          <ListHeader title={texts.source} />
          <div className={css.cards}>
            <SourceCard filter="isFilterSystemApp" text={texts.systemApp} />
            <SourceCard filter="isFilterNonInternetApp" text={texts.noNetworkApp} />
          </div>
        </section>
      </ListView>
    </AdaptiveSheetScaffold>
  );
}

interface SourceCardProps {
  /**
   * These are property names of the edited state, passed to field() to bind the card to one flag.
   * The card works only with flags that hide apps when true.
   */
  filter: 'isFilterSystemApp' | 'isFilterNonInternetApp';
  text: string;
}

/** Selected while apps of this kind are included in the list. */
function SourceCard({ filter, text }: SourceCardProps) {
  // The flag says what is left out, while the card shows what is included, so the value is
  // inverted for display. With the flag true the card is unselected; pressing it writes false, the
  // apps return to the list and the card becomes selected.
  const [isHidden, setHidden] = useAtom(field(edited, filter));
  return <SettingTextCard text={text} isSelected={!isHidden} onPressed={() => setHidden(!isHidden)} />;
}
