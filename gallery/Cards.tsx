/*
 * Shows the card widgets in their visual states on one gallery page. A table of states is crossed
 * with the two card types, and further parts show headers, a selection mark and option cards. Only
 * the option cards react: they share one piece of state, while the others get a handler that does
 * nothing.
 */
import speedIcon from '@material-design-icons/svg/filled/speed.svg?raw';
import { useState } from 'react';
import { Button } from '../src/widgets/control/Button.tsx';
import { CommonCard, SelectIcon, SettingInfoCard, SettingTextCard } from '../src/widgets/card/CommonCard.tsx';
import { InfoHeader, InfoMessageButton } from '../src/widgets/card/InfoHeader.tsx';
import { Grid } from '../src/widgets/grid/Grid.tsx';
import { Part, TopicPage } from './Part.tsx';

/**
 * An empty handler still makes a card one that can be pressed, so it shows its pressable form.
 */
const press = () => {};
/**
 * `name` becomes the key and the text, so it must be unique; the remaining fields are spread onto
 * the card as props. With two types, the four states give eight cards.
 */
const states = [
  { name: 'Idle' },
  { name: 'Selected', isSelected: true },
  { name: 'Error', isError: true },
  { name: 'Selected error', isSelected: true, isError: true },
];

export function Cards() {
  // Both rows of options compare with this one value, so choosing “Tight” deselects “Tab”. At
  // first no text card is selected.
  const [option, setOption] = useState('Tab');
  return (
    <TopicPage>
      {(['plain', 'filled'] as const).map((type) => (
        <Part key={type} title={`Cards, ${type}`}>
          <Grid
            columns={2}
            gap={12}
            items={states.map(({ name, ...state }) => ({
              key: name,
              child: (
                <CommonCard type={type} padding={16} onPressed={press} {...state}>
                  {name}
                </CommonCard>
              ),
            }))}
          />
        </Part>
      ))}
      <Part title="Card with a header and a control of its own">
        <CommonCard
          info={{ label: 'Network speed', icon: speedIcon }}
          label="Network speed"
          onPressed={press}
          isEntering
        >
          <InfoHeader
            info={{ label: 'A header whose label is far too long for the room that it has' }}
            actions={<InfoMessageButton message="Measured at the network card" />}
          />
        </CommonCard>
      </Part>
      <Part title="Mark of a selected card" isRow>
        <div style={{ width: 88, height: 88 }}>
          <CommonCard isSelected selectMark={<SelectIcon />} label="Marked" onPressed={press}>
            {null}
          </CommonCard>
        </div>
      </Part>
      <Part title="Options" isRow>
        {['Tab', 'List'].map((text) => (
          <div key={text}>
            <SettingInfoCard
              info={{ label: text, icon: speedIcon }}
              isSelected={option === text}
              onPressed={() => setOption(text)}
            />
          </div>
        ))}
        {['Tight', 'Standard', 'Loose'].map((text) => (
          <div key={text}>
            <SettingTextCard text={text} isSelected={option === text} onPressed={() => setOption(text)} />
          </div>
        ))}
      </Part>
      <Part title="Header">
        <InfoHeader
          info={{ label: 'Added rules' }}
          actions={
            <Button type="tonal" isCompact onPressed={press}>
              Add
            </Button>
          }
        />
      </Part>
    </TopicPage>
  );
}
