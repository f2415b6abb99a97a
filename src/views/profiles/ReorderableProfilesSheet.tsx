/** Sheet for reordering the profiles. Nothing is stored until the user saves. */
import checkIcon from '@material-design-icons/svg/filled/check.svg?raw';
import handleIcon from '@material-design-icons/svg/filled/drag_handle.svg?raw';
import { useSetAtom } from 'jotai';
import { useState } from 'react';
import { moveItem } from '../../common/collections.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { displayLabel, type Profile } from '../../models/profile.ts';
import { Profiles } from '../../providers/database/profiles.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { DecorationListItem } from '../../widgets/list/DecorationListItem.tsx';
import { ReorderList } from '../../widgets/list/ReorderList.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { useSheet } from '../../widgets/page/sheets.tsx';
import css from './ReorderableProfilesSheet.module.css';

/**
 * Works on its own copy of the order, which reaches the store only through save. Closing the sheet
 * in another way drops the copy.
 */
export function ReorderableProfilesSheet({ profiles }: { profiles: readonly Profile[] }) {
  const texts = useAppLocalizations();
  const { close, contentOffset } = useSheet();
  // The prop supplies only the starting order; later renders keep the user's moves.
  const [sorted, setSorted] = useState(profiles);
  const reorder = useSetAtom(Profiles.reorderAll);
  // Uses the updater form, so that moves in quick succession build on each other. Moving index 0
  // to 1 turns A, B, C into B, A, C.
  const move = (from: number, to: number) => setSorted((list) => moveItem(list, from, to));
  // The order is taken from this render, so closing first does not lose it. The write is not
  // awaited: the sheet is gone before the store has necessarily changed, and code that reads the
  // order afterwards has to wait for it.
  const save = () => {
    close();
    void reorder(sorted);
  };
  return (
    <AdaptiveSheetScaffold
      title={texts.profilesSort}
      overlayHeader
      actions={<IconButton icon={checkIcon} label={texts.save} onPressed={save} />}
    >
      <div className={css.list}>
        <div className={css.rows} style={{ paddingTop: contentOffset }}>
          <ReorderList items={sorted} keyOf={({ id }) => id} onMoved={move}>
            {(profile) => (
              <DecorationListItem title={displayLabel(profile)} trailing={<Icon svg={handleIcon} />} />
            )}
          </ReorderList>
        </div>
      </div>
    </AdaptiveSheetScaffold>
  );
}
