/** The cards that are not on the dashboard, each with an add button. */
import addIcon from '@material-design-icons/svg/filled/add.svg?raw';
import { useAtomValue, useSetAtom } from 'jotai';
import { useMemo } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { IconButton } from '../../widgets/control/Button.tsx';
import { Grid } from '../../widgets/grid/Grid.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { dashboardCards } from './cards.ts';
import { EditedCards, missingCardsProvider } from './edited-cards.ts';
import css from './AddCardSheet.module.css';

/**
 * Reads the same atom that adding changes, so an added card drops out of the list while the sheet
 * stays open.
 */
export function AddCardSheet() {
  const cards = useAtomValue(missingCardsProvider);
  const add = useSetAtom(EditedCards.add);
  const texts = useAppLocalizations();
  const items = useMemo(
    () =>
      cards.map((card) => {
        const { Card, columns, nameOf } = dashboardCards[card];
        // The preview is the real card component, showing live values. `inert` keeps its switches
        // and buttons from taking clicks or focus. The add button sits outside that div, so it
        // still works.
        const child = (
          <div className={css.entry}>
            <div inert>
              <Card />
            </div>
            <IconButton
              icon={addIcon}
              label={`${texts.add}: ${nameOf(texts)}`}
              type="filled"
              isCompact
              onPressed={() => add(card)}
            />
          </div>
        );
        return { key: card, columns, child };
      }),
    [cards, add, texts],
  );
  // With eight columns, a row holds one card of eight columns or two of four, whatever the width
  // of the sheet.
  return (
    <AdaptiveSheetScaffold title={texts.add}>
      <div className={css.list}>
        <Grid items={items} columns={8} gap={16} />
      </div>
    </AdaptiveSheetScaffold>
  );
}
