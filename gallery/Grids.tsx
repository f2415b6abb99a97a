/*
 * Shows the same tiles in a grid that can be edited and in a plain one, with a button to switch
 * between them. The list of keys is the only record of which tiles are shown and in what order, so
 * edits carry over to the plain grid.
 */
import { useState } from 'react';
import { CommonCard } from '../src/widgets/card/CommonCard.tsx';
import { Button } from '../src/widgets/control/Button.tsx';
import { Grid, type GridItem } from '../src/widgets/grid/Grid.tsx';
import { SuperGrid } from '../src/widgets/grid/SuperGrid.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * The padding of 16 on both sides takes up 32, so a tile of height 140 gets content of 108.
 */
const tiles = new Map<string, GridItem>(
  [
    { label: 'Speed', columns: 8, height: 140 },
    { label: 'Outbound mode', columns: 4, height: 164 },
    { label: 'Traffic', columns: 4, height: 76 },
    { label: 'Address', columns: 4, height: 76 },
    { label: 'Network', columns: 4, height: 76 },
    { label: 'Memory', columns: 4, height: 76 },
  ].map(({ label, columns, height }) => [
    label,
    {
      key: label,
      label,
      columns,
      child: (
        <CommonCard padding={16}>
          <div style={{ height: height - 32 }}>{label}</div>
        </CommonCard>
      ),
    },
  ]),
);

export function Grids() {
  const [isEditing, setEditing] = useState(true);
  const [keys, setKeys] = useState(() => [...tiles.keys()]);
  // The lookup cannot fail as long as the keys come from `tiles`, so new keys must be taken from
  // there.
  const items = keys.map((key) => tiles.get(key)!);
  // The first absent tile in the map's order; it is added at the end. With none absent, the button
  // gets no handler.
  const missing = [...tiles.keys()].find((key) => !keys.includes(key));
  return (
    <TopicPage>
      <Part title="Tiles">
        {isEditing ? (
          <SuperGrid items={items} columns={8} gap={16} onChanged={setKeys} />
        ) : (
          <Grid items={items} columns={8} gap={16} />
        )}
      </Part>
      <Part title="Changing them" isRow>
        <Button type="tonal" onPressed={() => setEditing(!isEditing)}>
          {isEditing ? 'Done' : 'Edit'}
        </Button>
        <Button type="tonal" onPressed={missing ? () => setKeys([...keys, missing]) : undefined}>
          Add a tile
        </Button>
      </Part>
    </TopicPage>
  );
}
