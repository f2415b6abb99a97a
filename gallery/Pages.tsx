/*
 * Opens pages, sheets, dialogs and messages from buttons and prints what each opener gives back. A
 * table maps section titles to button labels and functions. A press runs the function, waits for
 * its result and stores it in `result`, which is shown as JSON below the buttons. The components
 * after `Pages` are the content that some of these openers show.
 */
import addIcon from '@material-design-icons/svg/filled/add.svg?raw';
import { useState } from 'react';
import * as messages from '../src/navigation/messages.ts';
import { useShow } from '../src/navigation/NavigatorView.tsx';
import { Button } from '../src/widgets/control/Button.tsx';
import { CommonFloatingActionButton } from '../src/widgets/control/CommonFloatingActionButton.tsx';
import { useDialogs } from '../src/widgets/dialog/dialogs.tsx';
import { ListItem } from '../src/widgets/list/ListItem.tsx';
import { ListView } from '../src/widgets/list/Section.tsx';
import { AdaptiveSheetScaffold } from '../src/widgets/page/AdaptiveSheetScaffold.tsx';
import { CommonScaffold, useScaffold } from '../src/widgets/page/CommonScaffold.tsx';
import { ListInputPage, MapInputPage } from '../src/widgets/page/ListInputPage.tsx';
import { SheetPages, useSheet, useShowSheet } from '../src/widgets/page/sheets.tsx';
import { TabPages } from '../src/widgets/page/TabPages.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * "Row 1" to "Row 40". The names are unique, so lists use them as keys, and the first twelve are
 * the options of a dialog.
 */
const names = Array.from({ length: 40 }, (_, index) => `Row ${index + 1}`);
const bypass = ['*.local', '10.0.0.0/8', '192.168.0.0/16'];
const hosts = new Map([['example.org', '192.0.2.1']]);

/** Pages, sheets, dialogs and messages. */
export function Pages() {
  const show = useShow();
  const showSheet = useShowSheet();
  const dialogs = useDialogs();
  // Undefined counts as no result, so an opener that resolves to undefined brings back "No result
  // yet". A Map is spread into an array of its entries before it is printed, since
  // `JSON.stringify` would turn it into {}.
  const [result, setResult] = useState<unknown>();
  // Returns undefined for valid text, else the message to show. "7890" passes; "78a" and an empty
  // text do not.
  const port = (text: string) => (/^\d+$/.test(text) ? undefined : 'Enter a number');
  // Holds functions, so nothing opens before a press. They may return a promise or a plain value,
  // as `Promise.resolve` takes both. Sections and buttons appear in the order written here.
  const openers: Record<string, Record<string, () => unknown>> = {
    Pages: {
      Page: () => show({ surface: 'page', content: <SearchPage /> }),
      Tabs: () => show({ surface: 'page', content: <Tabs /> }),
      List: () => show({ surface: 'page', content: <ListInputPage title="Bypass" items={bypass} /> }),
      Map: () => show({ surface: 'page', content: <MapInputPage title="Hosts" map={hosts} /> }),
    },
    Sheets: {
      Sheet: () => showSheet(<SheetList overlayHeader />),
      'Sheet with pages': () => showSheet(<PagedSheet />, { isScrollControlled: true }),
    },
    Dialogs: {
      Options: () =>
        dialogs.choose({ title: 'Line', options: names.slice(0, 12), value: 'Row 9', textOf: String }),
      Input: () =>
        dialogs.ask({ title: 'Port', label: 'Port', value: '7890', resetValue: '7890', validator: port }),
      Entry: () =>
        dialogs.askEntry({
          title: 'Add',
          keyField: { label: 'Key', value: '' },
          valueField: { label: 'Value', value: '' },
        }),
    },
    Messages: {
      Message: () => messages.showMessage('Existing data will be overwritten after confirmation'),
      Failures: () =>
        messages.showAllUpdatingMessagesDialog([{ label: 'Home', text: 'No response from the server' }]),
      Disclaimer: () => messages.showDisclaimer(),
      // "Undo" writes to the same `result` as the openers do, whenever it is pressed.
      Notice: () => messages.showNotifier('Copied', { text: 'Undo', run: () => setResult('undone') }),
    },
  };
  return (
    <TopicPage>
      {Object.entries(openers).map(([title, buttons]) => (
        <Part key={title} title={title} isRow>
          {Object.entries(buttons).map(([name, open]) => (
            <Button key={name} type="tonal" onPressed={() => void Promise.resolve(open()).then(setResult)}>
              {name}
            </Button>
          ))}
        </Part>
      ))}
      <output>
        {result === undefined
          ? 'No result yet'
          : JSON.stringify(result instanceof Map ? [...result] : result)}
      </output>
    </TopicPage>
  );
}

function SearchPage() {
  // The empty query matches every name. The search is case-sensitive and finds parts of names:
  // "Row 1" leaves Row 1 and Row 10 to Row 19, while "row" leaves none.
  const [query, setQuery] = useState('');
  return (
    <CommonScaffold
      title="Connections"
      isLoading
      searchState={{ onSearch: setQuery }}
      floatingActionButton={<CommonFloatingActionButton icon={addIcon} label="Add" onPressed={() => {}} />}
    >
      <Rows names={names.filter((name) => name.includes(query))} />
    </CommonScaffold>
  );
}

function Rows({ names: shown }: { names: string[] }) {
  // Called here because `SearchPage` and `Tabs` render the scaffold themselves and so stand above
  // it. Without a scaffold, the optional call makes a press do nothing.
  const scaffold = useScaffold();
  return (
    <ListView>
      {shown.map((name) => (
        <ListItem key={name} title={name} onPressed={() => scaffold?.addKeyword(name)} />
      ))}
    </ListView>
  );
}

function Tabs() {
  const [tab, setTab] = useState('Proxy');
  // The title doubles as the id, so the titles must differ. `Rows` gets names with the title in
  // front, as in "Games: Row 1", which shows the tab that a row belongs to.
  const tabs = ['Proxy', 'Streaming', 'Games', 'Fallback', 'Direct'].map((id) => ({ id, title: id }));
  return (
    <CommonScaffold title="Proxies">
      <TabPages tabs={tabs} value={tab} onChanged={setTab}>
        {({ title }) => <Rows names={names.map((name) => `${title}: ${name}`)} />}
      </TabPages>
    </CommonScaffold>
  );
}

/**
 * With `overlayHeader`, an empty block as high as `contentOffset` comes first, so that the rows
 * start below the header that lies over the list. Otherwise its height is 0. Pressing a row passes
 * its name to `close`.
 */
function SheetList({ overlayHeader = false }) {
  const { contentOffset, close } = useSheet();
  return (
    <AdaptiveSheetScaffold title="Proxy group" overlayHeader={overlayHeader}>
      <ListView>
        <div style={{ height: overlayHeader ? contentOffset : 0 }} />
        {names.map((name) => (
          <ListItem key={name} title={name} onPressed={() => close(name)} />
        ))}
      </ListView>
    </AdaptiveSheetScaffold>
  );
}

/**
 * `FirstPage` is a component of its own so that its hooks run below `SheetPages`; a hook called
 * here could not see what `SheetPages` provides to its children.
 */
function PagedSheet() {
  return (
    <SheetPages>
      <FirstPage />
    </SheetPages>
  );
}

/**
 * Opens `SheetList` without `overlayHeader`, so its spacer has no height. The result of `show` is
 * discarded here and does not reach the output of `Pages`.
 */
function FirstPage() {
  const show = useShow();
  return (
    <AdaptiveSheetScaffold title="Edit proxy group">
      <ListView>
        <ListItem title="Members" onPressed={() => void show({ surface: 'page', content: <SheetList /> })} />
      </ListView>
    </AdaptiveSheetScaffold>
  );
}
