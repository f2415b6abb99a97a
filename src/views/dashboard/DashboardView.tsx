/** The dashboard: a grid of cards, with an edit mode for moving, removing and adding them. */
import addIcon from '@material-design-icons/svg/outlined/add_circle.svg?raw';
import editIcon from '@material-design-icons/svg/filled/edit.svg?raw';
import saveIcon from '@material-design-icons/svg/filled/save.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { startTransition, useDeferredValue, useMemo } from 'react';
import { onDemand } from '../../common/on-demand.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import type { DashboardWidget } from '../../models/settings.ts';
import { useBackGuard } from '../../navigation/NavigatorView.tsx';
import { initProvider } from '../../providers/running.ts';
import { contentWidthProvider } from '../../providers/view.ts';
import { useTheme } from '../../theme/Theme.tsx';
import { textScaled } from '../../theme/typography.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { FadeBox } from '../../widgets/FadeBox.tsx';
import { Grid } from '../../widgets/grid/Grid.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { useShowSheet } from '../../widgets/page/sheets.tsx';
import { dashboardCards } from './cards.ts';
import { CoreStatusButton } from './CoreStatusButton.tsx';
import { EditedCards, isEditingProvider, missingCardsProvider, shownCardsProvider } from './edited-cards.ts';
import { StartButton } from './StartButton.tsx';
import css from './DashboardView.module.css';

/**
 * Only edit mode needs this grid, so its module is loaded by a dynamic import and not together
 * with the dashboard.
 */
const SuperGrid = onDemand(async () => (await import('../../widgets/grid/SuperGrid.tsx')).SuperGrid);

/**
 * The second argument of `useDeferredValue` counts only in the first render. If `initProvider` is
 * false then, the page renders without cards and React follows with a deferred render that has
 * them. If it is already true, the cards are there at once.
 */
export function DashboardView() {
  const texts = useAppLocalizations();
  // At startup, render the start button first and defer the cards.
  const areCardsShown = useDeferredValue(true, useAtomValue(initProvider));
  return (
    <CommonScaffold title={texts.dashboard} actions={<Actions />} floatingActionButton={<StartButton />}>
      <div className={css.page}>{areCardsShown && <Cards />}</div>
    </CommonScaffold>
  );
}

function Actions() {
  const isEditing = useAtomValue(isEditingProvider);
  const [start, end] = [useSetAtom(EditedCards.start), useSetAtom(EditedCards.end)];
  const texts = useAppLocalizations();
  // While editing, going back does the same as the save button and stays on the dashboard. The
  // guard is off outside edit mode.
  useBackGuard(() => {
    end();
    return false;
  }, isEditing);
  // Entering edit mode is a transition: if the grid for editing suspends while it loads, React
  // keeps the current cards on screen. Leaving needs no such step, as the plain grid is imported
  // statically.
  return (
    <>
      {isEditing ? <AddButton /> : <CoreStatusButton />}
      <FadeBox id={isEditing} kind="rotationScale">
        {isEditing ? (
          <IconButton icon={saveIcon} label={texts.save} onPressed={end} />
        ) : (
          <IconButton icon={editIcon} label={texts.edit} onPressed={() => startTransition(start)} />
        )}
      </FadeBox>
    </>
  );
}

function AddButton() {
  const hasMore = useAtomValue(missingCardsProvider).length > 0;
  const texts = useAppLocalizations();
  const showSheet = useShowSheet();
  // The sheet opens only after its module has arrived, so the first press may take a moment.
  const open = async () => {
    const { AddCardSheet } = await import('./AddCardSheet.tsx');
    await showSheet(<AddCardSheet />);
  };
  // Gives `false` when there is nothing left to add, which React renders as nothing.
  return hasMore && <IconButton icon={addIcon} label={texts.add} onPressed={() => void open()} />;
}

function Cards() {
  const cards = useAtomValue(shownCardsProvider);
  const isEditing = useAtomValue(isEditingProvider);
  const change = useSetAtom(EditedCards.change);
  const contentWidth = useAtomValue(contentWidthProvider);
  const { textScale } = useTheme();
  const texts = useAppLocalizations();
  // The keys are the names of the cards, which is why the keys reported by `SuperGrid` can be cast
  // back to `DashboardWidget` below.
  const items = useMemo(
    () =>
      cards.map((card) => {
        const { Card, columns, nameOf } = dashboardCards[card];
        return { key: card, columns, label: nameOf(texts), child: <Card /> };
      }),
    [cards, texts],
  );
  // The column count is a multiple of four and at least eight, so cards of four and eight columns
  // fill rows evenly. A width of 500 gives ceil(1.79) = 2 and thus 8 columns, while 900 gives
  // ceil(3.21) = 4 and thus 16. Above 560, four columns together are never wider than 280.
  const grid = {
    items,
    columns: Math.max(8, 4 * Math.ceil(contentWidth / 280)),
    gap: textScaled(14, textScale),
  };
  // Each change goes straight to `EditedCards.change`, not only when editing ends.
  return isEditing ? (
    <SuperGrid {...grid} onChanged={(keys) => change(keys as DashboardWidget[])} />
  ) : (
    <Grid {...grid} />
  );
}
