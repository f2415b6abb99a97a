/*
 * Puts buttons, menus, toggles, text fields, chips and animated icons on one page, in the states
 * that they can take. Each section holds its own state, so a change in one does not render the
 * others again. Controls that need no visible result share an empty handler.
 */
import addIcon from '@material-design-icons/svg/filled/add.svg?raw';
import deleteIcon from '@material-design-icons/svg/filled/delete.svg?raw';
import editIcon from '@material-design-icons/svg/filled/edit.svg?raw';
import { useState } from 'react';
import { Button, IconButton } from '../src/widgets/control/Button.tsx';
import { CommonChip } from '../src/widgets/control/CommonChip.tsx';
import { CommonFloatingActionButton } from '../src/widgets/control/CommonFloatingActionButton.tsx';
import { CommonPopupMenu, type PopupMenuItemData } from '../src/widgets/control/CommonPopupMenu.tsx';
import { CommonTabBar } from '../src/widgets/control/CommonTabBar.tsx';
import { CommonCheckBox, Radio, Slider, Switch } from '../src/widgets/control/Switch.tsx';
import { TextField } from '../src/widgets/control/TextField.tsx';
import { FadeBox } from '../src/widgets/FadeBox.tsx';
import { CommonExpandIcon, Icon } from '../src/widgets/Icon.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * Controls that get no handler appear here as the disabled examples, so the others need this one
 * even though nothing happens.
 */
const press = () => {};

export function Controls() {
  return (
    <TopicPage>
      <Buttons />
      <Toggles />
      <Fields />
      <ChangingContent />
    </TopicPage>
  );
}

/**
 * The entries cover the cases of a menu: a plain action, one with neither action nor submenu, one
 * that opens a submenu, and a dangerous one. Both menus use this list, so they differ only in
 * where they open.
 */
const menu: PopupMenuItemData[] = [
  { label: 'Edit', icon: editIcon, onPressed: press },
  { label: 'Cannot be chosen' },
  { label: 'More', icon: addIcon, subItems: [{ label: 'Import from a URL', onPressed: press }] },
  { label: 'Delete', icon: deleteIcon, isDanger: true, onPressed: press },
];

/**
 * Every button type goes through the same row, which makes differences between the types easy to
 * compare. The automatic left margin pushes the second menu to the far edge, where it has to open
 * without leaving the window.
 */
function Buttons() {
  return (
    <>
      {(['plain', 'tonal', 'filled'] as const).map((type) => (
        <Part key={type} title={`Buttons, ${type}`} isRow>
          <Button type={type} onPressed={press}>
            Update
          </Button>
          <Button type={type} icon={addIcon} onPressed={press}>
            Add
          </Button>
          <Button type={type} isCompact onPressed={press}>
            Compact
          </Button>
          <Button type={type}>Disabled</Button>
          <Button type={type} isDanger onPressed={press}>
            Delete
          </Button>
          <IconButton type={type} icon={editIcon} label="Edit" onPressed={press} />
          <IconButton type={type} icon={deleteIcon} label="Delete" isCompact onPressed={press} />
        </Part>
      ))}
      <Part title="Floating button, and menus at both edges" isRow>
        <CommonPopupMenu items={menu} label="Left menu" />
        <CommonFloatingActionButton icon={addIcon} label="Add profile" onPressed={press} />
        <span style={{ marginLeft: 'auto' }}>
          <CommonPopupMenu items={menu} label="Right menu" />
        </span>
      </Part>
    </>
  );
}

function Toggles() {
  // One value drives the switches, check boxes and radio buttons. The opposite switch shows and
  // reports the inverse: turning it on calls `setOn(false)`, which turns the others off.
  const [isOn, setOn] = useState(true);
  // Must stay within the slider's range of 0 to 100.
  const [size, setSize] = useState(40);
  // Has to equal the first element of one of the segments, or none would be selected.
  const [mode, setMode] = useState('rule');
  return (
    <>
      <Part title="Switch, check box, radio button" isRow>
        <Switch label="Switch" value={isOn} onChanged={setOn} />
        <Switch label="Opposite switch" value={!isOn} onChanged={(value) => setOn(!value)} />
        <Switch label="Disabled switch" value />
        <CommonCheckBox label="Square" value={isOn} onChanged={setOn} />
        <CommonCheckBox label="Round" isCircle value={isOn} onChanged={setOn} />
        <Radio label="On" group="toggles" isSelected={isOn} onSelected={() => setOn(true)} />
        <Radio label="Off" group="toggles" isSelected={!isOn} onSelected={() => setOn(false)} />
      </Part>
      <Part title="Slider">
        <Slider label="Size" min={0} max={100} value={size} onChanged={setSize} />
      </Part>
      <Part title="Segments">
        <CommonTabBar
          label="Mode"
          segments={[
            ['rule', 'Rule'],
            ['global', 'Global'],
            ['direct', 'Direct'],
          ]}
          value={mode}
          onChanged={setMode}
        />
      </Part>
    </>
  );
}

function Fields() {
  // The first and the last field share this text, so typing in one also changes the other. The
  // port field has a fixed value and an empty handler, so it keeps its “x” and its error.
  const [text, setText] = useState('');
  // A keyword is both the key and what the delete handler filters by, so the entries must be
  // unique: equal ones would be removed together. Once all are deleted, only the action chip
  // remains.
  const [keywords, setKeywords] = useState(['DNS', 'example.org']);
  return (
    <>
      <Part title="Text fields">
        <TextField label="Name" hint="As it is shown" value={text} onChanged={setText} maxLength={40} />
        <TextField
          label="Address"
          value="https://example.org/a/long/path/to/a/list/that/needs/two/lines.yaml"
          maxLines={3}
          suffix="URL"
        />
        <TextField label="Port" value="x" error="Enter a number" onChanged={press} />
        <TextField hint="Only a hint" value={text} onChanged={setText} />
      </Part>
      <Part title="Chips" isRow>
        <CommonChip label="Action" onPressed={press} />
        {keywords.map((keyword) => (
          <CommonChip
            key={keyword}
            type="delete"
            label={keyword}
            onPressed={() => setKeywords(keywords.filter((other) => other !== keyword))}
          />
        ))}
      </Part>
    </>
  );
}

/**
 * One flag switches every sample, so the kinds of transition run side by side. The flag is also
 * the `id` of each box, which tells the box that its content is a different one; the icon changes
 * in the same render.
 */
function ChangingContent() {
  const [isOn, setOn] = useState(false);
  return (
    <Part title="Changing content" isRow>
      <Button type="tonal" onPressed={() => setOn(!isOn)}>
        Change
      </Button>
      {(['fade', 'scale', 'rotationScale', 'through'] as const).map((kind) => (
        <FadeBox key={kind} id={isOn} kind={kind}>
          <Icon svg={isOn ? addIcon : editIcon} />
        </FadeBox>
      ))}
      <CommonExpandIcon isExpanded={isOn} />
    </Part>
  );
}
