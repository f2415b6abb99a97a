/** An icon in the colour of the text around it. Import it as text: `@material-design-icons/svg/filled/add.svg?raw`. */
import chevron from '@material-design-icons/svg/filled/expand_more.svg?raw';
import css from './Icon.module.css';

interface IconProps {
  /** Markup of one of the app's own icons, never of a stranger's. */
  svg: string;
  /** Grows half-way with the text scale. Without a size it is that of the control around it, or 24. */
  size?: number | undefined;
}

export function Icon({ svg, size }: IconProps) {
  const style = size === undefined ? undefined : { '--icon-size': `${size}px` };
  return <span className={css.icon} aria-hidden style={style} dangerouslySetInnerHTML={{ __html: svg }} />;
}

/** Turns upside down when what it belongs to unfolds. */
export function CommonExpandIcon({ isExpanded, size }: { isExpanded: boolean; size?: number }) {
  return (
    <span className={css.expand} data-expanded={isExpanded || undefined}>
      <Icon svg={chevron} size={size} />
    </span>
  );
}
