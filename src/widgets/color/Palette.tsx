/** Colour picker: a ring of hues around a square of shades. */
import { useRef, useState, type CSSProperties, type PointerEvent } from 'react';
import { useAppLocalizations } from '../../l10n/localizations.ts';
import { fromHsv, toHsv, type Hsv } from './hsv.ts';
import css from './Palette.module.css';

interface PaletteProps {
  /** Initial colour as 0xAARRGGBB. Its alpha is preserved. */
  color: number;
  /**
   * Called only when the rounded colour differs from `color`.
   */
  onChanged: (color: number) => void;
}

/**
 * In pixels, like the pointer offsets they are compared with.
 */
const ringWidth = 20;
const gap = 8;

/** Fills a square box. */
export function Palette({ color, onChanged }: PaletteProps) {
  // Grey has no hue, so keep HSV in state instead of deriving it from `color`.
  const [hsv, setHsv] = useState(() => toHsv(color));
  // A ref, because the next pointer event needs it at once and nothing drawn depends on it. Null
  // means that no drag is going on.
  const area = useRef<'ring' | 'square' | null>(null);
  const { palette } = useAppLocalizations();

  function change(part: Partial<Hsv>) {
    const next = { ...hsv, ...part };
    setHsv(next);
    // Different HSV values can give the same colour, for example any hue at saturation 0. The
    // marks then move without a callback.
    const picked = fromHsv(next, color >>> 24);
    if (picked !== color) onChanged(picked);
  }
  /** A drag keeps controlling the area it started in, even when the pointer leaves that area. */
  function pick(event: PointerEvent<HTMLElement>) {
    const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
    const x = event.clientX - left - width / 2;
    const y = event.clientY - top - height / 2;
    const inner = Math.min(width, height) / 2 - ringWidth;
    // The corners of the square end `gap` before the ring. In a 250-pixel box `inner` is 105 and
    // `half` is 97 / 1.414, about 68.6.
    const half = (inner - gap) / Math.SQRT2;
    // A press that hits neither area stores null, so the moves after it are ignored.
    if (event.type === 'pointerdown') area.current = areaAt(x, y, inner, half);
    // From -half to half, `x` maps to saturation 0 to 1. `y` grows downwards, so it is subtracted:
    // the top edge has value 1. Clamping covers drags beyond the edges.
    if (area.current === 'square')
      change({ saturation: clamp(0.5 + x / half / 2), value: clamp(0.5 - y / half / 2) });
    // With `y` growing downwards the hue runs clockwise from three o'clock. Twelve o'clock gives
    // -90, and adding 360 before the remainder makes that 270.
    if (area.current === 'ring') change({ hue: ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360 });
  }

  const angle = (hsv.hue * Math.PI) / 180;
  const places = {
    '--hue': `hsl(${hsv.hue} 100% 50%)`,
    '--hue-x': Math.cos(angle),
    '--hue-y': Math.sin(angle),
    '--shade-x': hsv.saturation - 0.5,
    '--shade-y': 0.5 - hsv.value,
  } as CSSProperties;
  return (
    <div
      role="group"
      aria-label={palette}
      className={css.palette}
      style={places}
      onPointerDown={(event) => {
        // Capturing keeps the moves coming when the pointer leaves the element. Its release ends
        // the capture, which resets `area`.
        event.currentTarget.setPointerCapture(event.pointerId);
        pick(event);
      }}
      onPointerMove={(event) => area.current && pick(event)}
      onLostPointerCapture={() => (area.current = null)}
    >
      <div className={css.square} />
      <div className={css.ring} />
      <Channel name="H" unit="°" max={359} value={hsv.hue} onChanged={(hue) => change({ hue })} />
      <div className={css.hueMark} />
      <Channel
        name="S"
        unit="%"
        max={100}
        value={hsv.saturation * 100}
        onChanged={(percent) => change({ saturation: percent / 100 })}
      />
      <Channel
        name="V"
        unit="%"
        max={100}
        value={hsv.value * 100}
        onChanged={(percent) => change({ value: percent / 100 })}
      />
      <div className={css.shadeMark} />
    </div>
  );
}

function areaAt(x: number, y: number, inner: number, half: number) {
  // The strip between square and ring and the corners outside the ring belong to neither area.
  if (Math.abs(x) < half && Math.abs(y) < half) return 'square';
  const distance = Math.hypot(x, y);
  return distance >= inner && distance <= inner + ringWidth ? 'ring' : null;
}

const clamp = (part: number) => Math.min(1, Math.max(0, part));

interface ChannelProps {
  name: string;
  unit: string;
  max: number;
  value: number;
  onChanged: (value: number) => void;
}

/** Invisible slider for keyboard and screen reader users; the marks show its value visually. */
function Channel({ name, unit, max, value, onChanged }: ChannelProps) {
  // Only the slider sees the rounded number; the exact value stays in the palette's state until
  // the slider is moved.
  const rounded = Math.round(value);
  return (
    <input
      type="range"
      className={css.channel}
      aria-label={name}
      aria-valuetext={`${rounded}${unit}`}
      max={max}
      value={rounded}
      onChange={(event) => onChanged(event.currentTarget.valueAsNumber)}
    />
  );
}
