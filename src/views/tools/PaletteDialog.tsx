/** Lets the user pick a colour and preview the resulting theme. */
import { useState } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { Theme } from '../../theme/Theme.tsx';
import { Palette } from '../../widgets/color/Palette.tsx';
import { Button } from '../../widgets/control/Button.tsx';
import { CommonDialog } from '../../widgets/dialog/CommonDialog.tsx';
import { useClose } from '../../widgets/dialog/InputDialog.tsx';
import css from './PaletteDialog.module.css';

/** Formats a colour as #RRGGBB, without alpha. */
export const colorText = (color: number) =>
  `#${(color & 0xffffff).toString(16).toUpperCase().padStart(6, '0')}`;

/** Closes with the colour as 0xAARRGGBB. */
export function PaletteDialog() {
  const texts = useAppLocalizations();
  // Cancel closes without a value and confirm closes with the number. The caller therefore has to
  // test for `undefined`, not for a falsy result, since 0 is a valid colour.
  const close = useClose();
  // Confirming without touching the palette returns this 0, which `colorText` pads to #000000. The
  // same state seeds the nested `Theme`, so the preview follows each change while the app's own
  // theme stays as it is until the caller stores the colour.
  const [color, setColor] = useState(0);
  return (
    <CommonDialog
      title={texts.palette}
      actions={
        <>
          <Button onPressed={() => close()}>{texts.cancel}</Button>
          <Button onPressed={() => close(color)}>{texts.confirm}</Button>
        </>
      }
    >
      <div className={css.content}>
        <div className={css.palette}>
          <Palette color={color} onChanged={setColor} />
        </div>
        <Theme seed={color}>
          <output className={css.preview}>{colorText(color)}</output>
        </Theme>
      </div>
    </CommonDialog>
  );
}
