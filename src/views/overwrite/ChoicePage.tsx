/** A page of the edit sheet that lists choices in sections. Long lists can be searched. */
import checkIcon from '@material-design-icons/svg/filled/check.svg?raw';
import { useState, type ReactNode } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { useRoute } from '../../navigation/NavigatorView.tsx';
import { InfoHeader } from '../../widgets/card/InfoHeader.tsx';
import { TextField } from '../../widgets/control/TextField.tsx';
import { Icon } from '../../widgets/Icon.tsx';
import { DecorationListItem } from '../../widgets/list/DecorationListItem.tsx';
import { ReorderList } from '../../widgets/list/ReorderList.tsx';
import { AdaptiveSheetScaffold } from '../../widgets/page/AdaptiveSheetScaffold.tsx';
import { NullStatus } from '../../widgets/status/NullStatus.tsx';
import { TooltipText } from '../../widgets/TooltipText.tsx';
import { SheetBody } from './SheetBody.tsx';
import css from './ChoicePage.module.css';

/**
 * The name is more than a caption: it is the row's key, the text that the search looks at and the
 * result that PickRow returns.
 */
export interface Choice {
  name: string;
  detail?: string | undefined;
}

/**
 * A section without a title gets no header and is keyed by its index instead, so untitled sections
 * should keep their positions.
 */
export interface ChoiceSection {
  title?: string;
  choices: readonly Choice[];
}

interface ChoicePageProps {
  title: string;
  sections: readonly ChoiceSection[];
  /** Shown if there are no sections. */
  emptyText?: string;
  /** Names of the choices that are being removed from the list. */
  marked?: ReadonlySet<string>;
  /** Renders the row of a choice. */
  children: (choice: Choice) => ReactNode;
}

/**
 * Names serve as list keys, so they must be unique within a section.
 */
const nameOf = ({ name }: Choice) => name;
/**
 * Counts the choices of all sections together: 30 and 20 make 50 and show the search field, 49 do
 * not.
 */
const searchedFrom = 50;

export function ChoicePage({ title, sections, emptyText = '', marked, children }: ChoicePageProps) {
  const [text, setText] = useState('');
  // Counts the unfiltered choices. If it counted the matches, the field would vanish as soon as
  // typing narrowed the list below the limit.
  const isLong = sections.reduce((count, { choices }) => count + choices.length, 0) >= searchedFrom;
  // Tests for missing sections, not missing choices: a section with an empty list still shows its
  // header. The hook above must stay before this return, since React needs the same hooks on each
  // render.
  if (sections.length === 0)
    return (
      <AdaptiveSheetScaffold title={title}>
        <NullStatus label={emptyText} />
      </AdaptiveSheetScaffold>
    );
  return (
    <AdaptiveSheetScaffold title={title} overlayHeader>
      <SheetBody>
        {isLong && <SearchField text={text} onChanged={setText} />}
        {sections.map((section, index) => {
          // The `excluded` set below is built from these same filtered objects, because `marked`
          // holds names while the list is given whole choices.
          const choices = isLong ? found(section.choices, text) : section.choices;
          return (
            <section key={section.title ?? index}>
              {section.title && <InfoHeader info={{ label: section.title }} />}
              <ReorderList
                items={choices}
                keyOf={nameOf}
                excluded={new Set(marked?.size ? choices.filter(({ name }) => marked.has(name)) : [])}
              >
                {children}
              </ReorderList>
            </section>
          );
        })}
      </SheetBody>
    </AdaptiveSheetScaffold>
  );
}

/**
 * Matches any part of the name, ignoring case and outer spaces: " hk " finds "HK 01". The detail
 * is not searched. Blank text returns the list unchanged.
 */
function found(choices: readonly Choice[], text: string): readonly Choice[] {
  const wanted = text.trim().toLowerCase();
  return wanted ? choices.filter(({ name }) => name.toLowerCase().includes(wanted)) : choices;
}

/**
 * The text is held by ChoicePage, since one search filters all sections at once.
 */
function SearchField({ text, onChanged }: { text: string; onChanged: (text: string) => void }) {
  const { search } = useAppLocalizations();
  return (
    <div className={css.search}>
      <TextField type="search" hint={search} value={text} onChanged={onChanged} />
    </div>
  );
}

/** A row that closes the page with the name of its choice. */
export function PickRow({ choice: { name, detail }, value }: { choice: Choice; value: string | null }) {
  // Closing the route with the name hands it to whoever opened the page. Leaving in another way
  // passes no name from here. A null value marks no row as selected.
  const route = useRoute();
  const isSelected = name === value;
  return (
    <DecorationListItem
      title={<TooltipText>{name}</TooltipText>}
      subtitle={detail}
      isSelected={isSelected}
      trailing={isSelected && <Icon svg={checkIcon} />}
      onPressed={() => route?.close(name)}
    />
  );
}
