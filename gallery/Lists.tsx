/*
 * Renders one gallery topic with four groups of list widgets: settings rows, block rows, rows to
 * move and remove, and a list that grows. Each group keeps its state in its own hooks, so a change
 * in one never reaches another. State goes down as props such as `value` and `isSelected` and
 * comes back through callbacks that end in a setter. Removing a movable row takes two steps: it is
 * first marked as leaving, and only its `onDismissed` takes it out of the items.
 */
import dnsIcon from '@material-design-icons/svg/outlined/dns.svg?raw';
import { useState } from 'react';
import { moveItem, toggle } from '../src/common/collections.ts';
import { Button } from '../src/widgets/control/Button.tsx';
import { Icon } from '../src/widgets/Icon.tsx';
import { CommonSelectedListItem, MoreActionButton } from '../src/widgets/list/CommonSelectedListItem.tsx';
import { DecorationListItem, SelectedDecorationListItem } from '../src/widgets/list/DecorationListItem.tsx';
import { ExternalDismissible } from '../src/widgets/list/ExternalDismissible.tsx';
import { CheckboxItem, ListItem, RadioItem, SwitchItem } from '../src/widgets/list/ListItem.tsx';
import { InputItem, OpenItem, OptionsItem } from '../src/widgets/list/OpenItem.tsx';
import { ReorderList } from '../src/widgets/list/ReorderList.tsx';
import { ScrollToEndBox } from '../src/widgets/list/ScrollToEndBox.tsx';
import { InfoSection, ListHeader, Section } from '../src/widgets/list/Section.tsx';
import { CommonScaffold } from '../src/widgets/page/CommonScaffold.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * For rows and buttons that are given a handler but have nothing to do in the gallery.
 */
const press = () => {};
/**
 * One element serves many rows. React elements are immutable, so sharing it has no side effects.
 */
const icon = <Icon svg={dnsIcon} />;

export function Lists() {
  return (
    <TopicPage>
      <SettingRows />
      <BlockRows />
      <MovableRows />
      <GrowingList />
    </TopicPage>
  );
}

function SettingRows() {
  // Drives both "Allow LAN" and "Also at night", so changing either changes the two together. The
  // "Disabled" row gets a fixed false and no `onChanged`.
  const [isOn, setOn] = useState(true);
  // Shared by the options dialog and the radio buttons: choosing "Global" in one makes it the
  // subtitle of "Mode" and selects the radio button of that title.
  const [mode, setMode] = useState('Rule');
  const [port, setPort] = useState('7890');
  // Creating the element here does not render it. It is only handed to `OpenItem` as the page to
  // open.
  const page = (
    <CommonScaffold title="DNS">
      <ListItem title="This page has grown out of its row" />
    </CommonScaffold>
  );
  return (
    <div>
      <Section title="General" isFirst>
        <ListItem
          leading={icon}
          title="Plain row"
          subtitle="With a second line that is long enough to need two lines on a phone"
          trailing="v1.0"
          onPressed={press}
        />
        <SwitchItem leading={icon} title="Allow LAN" value={isOn} onChanged={setOn} />
        <SwitchItem leading={icon} title="Disabled" subtitle="Cannot be changed" value={false} />
        <CheckboxItem title="Also at night" value={isOn} onChanged={setOn} />
        <OpenItem leading={icon} title="DNS" subtitle="Opens a page" page={page} />
        <OptionsItem
          title="Mode"
          subtitle={mode}
          dialog={{ title: 'Mode', options: ['Rule', 'Global', 'Direct'], value: mode, textOf: String }}
          onChanged={setMode}
        />
        <InputItem
          title="Port"
          subtitle={port}
          dialog={{ title: 'Port', value: port, resetValue: '7890' }}
          onChanged={setPort}
        />
      </Section>
      <Section title="Radio buttons" isDivided={false}>
        {['Rule', 'Global', 'Direct'].map((title) => (
          <RadioItem
            key={title}
            title={title}
            group="mode"
            isSelected={mode === title}
            onSelected={() => setMode(title)}
          />
        ))}
      </Section>
      <ListHeader
        title="Header"
        subtitle="With a button"
        actions={
          <Button type="tonal" isCompact onPressed={press}>
            Add
          </Button>
        }
      />
    </div>
  );
}

function BlockRows() {
  const [isSelected, setSelected] = useState(true);
  // Serves both `onSelected` and `onPressed`. It negates the value of the current render, so two
  // calls before the next render set the same value and do not cancel each other out.
  const select = () => setSelected(!isSelected);
  return (
    <div>
      <InfoSection title="Rounded block" isFirst>
        <DecorationListItem title="First" subtitle="With a second line" leading={icon} onPressed={press} />
        <DecorationListItem title="Invalid" isInvalid trailing="unknown target" />
        <DecorationListItem title="Last" isSelected onPressed={press} />
      </InfoSection>
      <InfoSection title="A single row">
        <DecorationListItem title="On its own" onPressed={press} />
      </InfoSection>
      <ListHeader title="Cards" />
      <CommonSelectedListItem
        title="To be selected"
        isSelected={isSelected}
        onSelected={select}
        onPressed={select}
      />
      <MoreActionButton label="Leads on" onPressed={press} />
    </div>
  );
}

/**
 * "example.org" stands here twice, so a name cannot identify a row.
 */
const domains = ['example.org', 'example.com', 'a.example', 'b.example', 'example.org'];

/**
 * The button copies the selected items into `leaving`, which sets `isDismissed` on their rows;
 * each row then removes itself in `onDismissed`. That step filters the latest list, not the one of
 * its render, because several rows may finish close together. With ids 1 and 3 leaving, the first
 * call keeps 0, 2, 3, 4 and the second 0, 2, 4; filtering a stale list would bring row 1 back.
 */
function MovableRows() {
  // The id is the position at the start and stays with the item when rows move, so keys and
  // selection follow the item, not its place.
  const [items, setItems] = useState(() => domains.map((name, id) => ({ name, id })));
  const [selected, setSelected] = useState<ReadonlySet<number>>(new Set());
  // Holds the item objects, not their ids. `has` and the filter in `onDismissed` compare by
  // identity, so an item must not be replaced by a copy while it is leaving.
  const [leaving, setLeaving] = useState<ReadonlySet<(typeof items)[number]>>(new Set());
  const toggleItem = (id: number) => setSelected(toggle(selected, id));
  return (
    <Part title="Rows to move and to remove">
      <div>
        <ReorderList
          items={items}
          keyOf={({ id }) => id}
          excluded={leaving}
          onMoved={(from, to) => setItems(moveItem(items, from, to))}
        >
          {(item) => (
            <ExternalDismissible
              isDismissed={leaving.has(item)}
              onDismissed={() => setItems((now) => now.filter((other) => other !== item))}
            >
              <SelectedDecorationListItem
                title={item.name}
                isSelected={selected.has(item.id)}
                isEditing={selected.size > 0}
                onSelected={() => toggleItem(item.id)}
                onPressed={press}
              />
            </ExternalDismissible>
          )}
        </ReorderList>
      </div>
      <Button type="tonal" onPressed={() => setLeaving(new Set(items.filter(({ id }) => selected.has(id))))}>
        Remove the selected
      </Button>
    </Part>
  );
}

function GrowingList() {
  // Starts with 1 to 20, and the button appends `lines.length + 1`, first 21. Lines are never
  // removed, so the numbers stay unique and can serve as keys.
  const [lines, setLines] = useState(() => Array.from({ length: 20 }, (_, index) => index + 1));
  // Changed from two sides: `onStopped` turns it off, and the switch turns it off or on again.
  const [isFollowing, setFollowing] = useState(true);
  return (
    <Part title="List that follows its newest entry">
      <div style={{ height: 180 }}>
        <ScrollToEndBox
          items={lines}
          keyOf={String}
          isFollowing={isFollowing}
          onStopped={() => setFollowing(false)}
        >
          {(line) => <ListItem title={`Line ${line}`} />}
        </ScrollToEndBox>
      </div>
      <SwitchItem title="Follow" value={isFollowing} onChanged={setFollowing} />
      <Button type="tonal" onPressed={() => setLines([...lines, lines.length + 1])}>
        Add a line
      </Button>
    </Part>
  );
}
