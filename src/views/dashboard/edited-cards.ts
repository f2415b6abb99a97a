/** State of the dashboard's edit mode. Every change is saved immediately. */
import { atom } from 'jotai';
import { derived, holder } from '../../common/atoms.ts';
import { field } from '../../common/field.ts';
import { DashboardWidget } from '../../models/settings.ts';
import { appSettingProvider } from '../../providers/settings.ts';
import { offeredCards } from './cards.ts';

const savedCardsProvider = field(appSettingProvider, 'dashboardWidgets');
/**
 * Null means that nobody is editing. Any list, even an empty one, is the draft and takes the place
 * of the saved cards.
 */
const editedCardsProvider = holder<readonly DashboardWidget[] | null>(null, { keep: false });

export const isEditingProvider = derived((get) => get(editedCardsProvider) !== null);
export const shownCardsProvider = derived(
  (get) => get(editedCardsProvider) ?? offeredCards(get(savedCardsProvider)),
);
export const missingCardsProvider = derived((get) => {
  const shown = get(shownCardsProvider);
  return offeredCards(DashboardWidget.names).filter((card) => !shown.includes(card));
});

/**
 * Writing a draft also turns edit mode on, because any non-null draft counts as editing.
 */
const change = atom(null, (_get, set, cards: readonly DashboardWidget[]) => {
  set(editedCardsProvider, cards);
  // Never save an empty dashboard: the last saved cards come back when editing ends.
  if (cards.length > 0) set(savedCardsProvider, cards);
});

export const EditedCards = {
  change,
  add: atom(null, (get, set, card: DashboardWidget) => {
    const cards = get(editedCardsProvider);
    // Does nothing outside edit mode or for a card already in the draft, so adding twice keeps one
    // copy.
    if (cards && !cards.includes(card)) set(change, [...cards, card]);
  }),
  start: atom(null, (get, set) => set(editedCardsProvider, get(shownCardsProvider))),
  end: atom(null, (get, set) => {
    const cards = get(editedCardsProvider);
    // Writes the draft before it is dropped. This stores the shown cards even if nothing was
    // changed since the start.
    if (cards) set(change, cards);
    set(editedCardsProvider, null);
  }),
};
