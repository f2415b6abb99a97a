/** Theme settings: light or dark, colours, pure black and text size. Changes apply immediately to the whole app. */
import autoIcon from '@material-design-icons/svg/filled/auto_mode.svg?raw';
import modeIcon from '@material-design-icons/svg/filled/brightness_high.svg?raw';
import blackIcon from '@material-design-icons/svg/filled/contrast.svg?raw';
import darkIcon from '@material-design-icons/svg/filled/dark_mode.svg?raw';
import lightIcon from '@material-design-icons/svg/filled/light_mode.svg?raw';
import textIcon from '@material-design-icons/svg/filled/text_fields.svg?raw';
import { useAtom, useAtomValue } from 'jotai';
import { field } from '../../common/field.ts';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { ThemeMode } from '../../models/settings.ts';
import { themeSettingProvider } from '../../providers/settings.ts';
import { Slider } from '../../widgets/control/Switch.tsx';
import { ListView } from '../../widgets/list/Section.tsx';
import { OptionCards, SwitchSetting } from '../../widgets/list/setting-rows.tsx';
import { CommonScaffold } from '../../widgets/page/CommonScaffold.tsx';
import { ItemCard } from './ItemCard.tsx';
import { PrimaryColorItem } from './PrimaryColorItem.tsx';
import css from './ThemeView.module.css';

/**
 * This is the atom, not its current value. The parts below derive a field from it and read or
 * write only that piece.
 */
const theme = themeSettingProvider;
/**
 * A field of a field: changing `scale` or `enable` passes through `textScale` into the theme
 * setting.
 */
const textScale = field(theme, 'textScale');
/**
 * Keyed by the names in `ThemeMode`, as is `modes` in `ThemeModeItem`. A new mode needs an entry
 * in both.
 */
const modeIcons = { system: autoIcon, light: lightIcon, dark: darkIcon };

export function ThemeView() {
  const texts = useAppLocalizations();
  return (
    <CommonScaffold title={texts.theme}>
      <ListView>
        <div className={css.parts}>
          <ThemeModeItem />
          <PrimaryColorItem />
          <SwitchSetting field={field(theme, 'pureBlack')} icon={blackIcon} title={texts.pureBlackMode} />
          <TextScaleItem />
        </div>
      </ListView>
    </CommonScaffold>
  );
}

function ThemeModeItem() {
  const texts = useAppLocalizations();
  // Built on render, unlike the icons, because the labels come from the localization hook.
  const modes = { system: texts.auto, light: texts.light, dark: texts.dark };
  return (
    <ItemCard info={{ label: texts.themeMode, icon: modeIcon }}>
      <OptionCards
        field={field(theme, 'themeMode')}
        title={texts.themeMode}
        options={ThemeMode.names}
        textOf={(mode) => modes[mode]}
        iconOf={(mode) => modeIcons[mode]}
      />
    </ItemCard>
  );
}

function TextScaleItem() {
  const texts = useAppLocalizations();
  // Switching the scaling off disables the slider but leaves the stored scale alone, so the
  // earlier size is back when it is switched on again.
  const isEnabled = useAtomValue(field(textScale, 'enable'));
  const [scale, setScale] = useAtom(field(textScale, 'scale'));
  // The store holds a factor and the slider shows percent, so 140 is saved as 1.4. The output
  // rounds because 1.1 * 100 is 110.00000000000001 in floating point. `|| undefined` drops the
  // `data-off` attribute while scaling is on; React would otherwise write it as "false", which a
  // CSS attribute selector still matches.
  return (
    <div>
      <SwitchSetting field={field(textScale, 'enable')} icon={textIcon} title={texts.textScale} />
      <div className={css.scale} data-off={!isEnabled || undefined}>
        <Slider
          label={texts.textScale}
          // In percent, because the arrow keys move a slider by 1 in Firefox.
          min={80}
          max={140}
          value={scale * 100}
          onChanged={isEnabled ? (percent) => setScale(percent / 100) : undefined}
        />
        <output>{Math.round(scale * 100)}%</output>
      </div>
    </div>
  );
}
