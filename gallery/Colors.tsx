/*
 * Lets a seed color be chosen from fixed boxes or a palette and shows what the theme makes of it.
 * The seed is the only state: it marks the matching box, themes a sample button and yields the
 * list of roles.
 */
import { useState } from 'react';
import { computeScheme } from '../src/theme/compute-scheme.ts';
import { Theme, useTheme } from '../src/theme/Theme.tsx';
import { Button } from '../src/widgets/control/Button.tsx';
import { ColorSchemeBox } from '../src/widgets/color/ColorSchemeBox.tsx';
import { Palette } from '../src/widgets/color/Palette.tsx';
import { Part, TopicPage } from './Part.tsx';
import css from './Colors.module.css';

const seeds = [0xff795548, 0xff03a9f4, 0xffffff00, 0xffbbc9cc, 0xffabd397, 0xffd8c0c3, 0xff665390];
/**
 * The mask drops the alpha byte and the padding restores leading zeros: 0xff03a9f4 gives “3a9f4”
 * and then “#03a9f4”.
 */
const hex = (color: number) => `#${(color & 0xffffff).toString(16).padStart(6, '0')}`;

export function Colors() {
  // The start value is one of `seeds`, so a box is marked at first. A palette color outside that
  // list marks none.
  const [seed, setSeed] = useState(0xff03a9f4);
  // These come from the surrounding theme, so the roles follow the gallery's brightness while the
  // seed stays local.
  const { variant, dark } = useTheme();
  return (
    <TopicPage>
      <Part title="Schemes">
        <div className={css.schemes}>
          {seeds.map((color, index) => (
            <ColorSchemeBox
              key={color}
              color={color}
              isSystem={index === 0}
              label={hex(color)}
              isSelected={color === seed}
              onPressed={() => setSeed(color)}
            />
          ))}
        </div>
      </Part>
      <Part title="Palette">
        <div className={css.palette}>
          <Palette color={seed} onChanged={setSeed} />
          <Theme seed={seed}>
            <Button type="filled" onPressed={() => {}}>
              {hex(seed)}
            </Button>
          </Theme>
        </div>
      </Part>
      <Part title="Roles">
        <div className={css.roles}>
          {Object.entries(computeScheme(seed, variant, dark)).map(([role, color]) => (
            <div key={role} className={css.role}>
              <span className={css.sample} style={{ background: color }} />
              {role}
            </div>
          ))}
        </div>
      </Part>
    </TopicPage>
  );
}
