/** An icon in the current text colour. Import the SVG as a string: `@material-design-icons/svg/filled/add.svg?raw`. */
import chevron from '@material-design-icons/svg/filled/expand_more.svg?raw';
import css from './Icon.module.css';

interface IconProps {
  /** SVG markup, inserted unsanitized. Only pass the app's own icons, never untrusted input. */
  svg: string;
  /** Scales at half the rate of the text. Defaults to the icon size of the enclosing control, or 24. */
  size?: number | undefined;
}

export function Icon({ svg, size }: IconProps) {
  const style = size === undefined ? undefined : { '--icon-size': `${size}px` };
  return <span className={css.icon} aria-hidden style={style} dangerouslySetInnerHTML={{ __html: svg }} />;
}

/** A chevron that flips while its section is expanded. */
export function CommonExpandIcon({ isExpanded, size }: { isExpanded: boolean; size?: number }) {
  return (
    <span className={css.expand} data-expanded={isExpanded || undefined}>
      <Icon svg={chevron} size={size} />
    </span>
  );
}
