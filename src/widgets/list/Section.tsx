/** A titled group of rows, flat or rounded, and the scrolling list of a settings page. */
import { Children, isValidElement, type ReactNode } from 'react';
import { ItemPositionProvider, itemPosition } from './DecorationListItem.tsx';
import css from './Section.module.css';

interface ListHeaderProps {
  title: string;
  subtitle?: string;
  actions?: ReactNode;
  /** Reduces the top padding, for the first header on a page. */
  isFirst?: boolean | undefined;
}

export function ListHeader({ title, subtitle, actions, isFirst }: ListHeaderProps) {
  return (
    <div className={css.header} data-first={isFirst || undefined}>
      <div className={css.texts}>
        <h2 className={css.title}>{title}</h2>
        {subtitle && <p className={css.subtitle}>{subtitle}</p>}
      </div>
      {actions && <div className={css.actions}>{actions}</div>}
    </div>
  );
}

interface SectionProps {
  title?: string;
  isFirst?: boolean;
  /** Draws a line between the rows. */
  isDivided?: boolean;
  children: ReactNode;
}

/** Renders nothing, not even the title, if there are no rows. */
export function Section({ title, isFirst, isDivided = true, children }: SectionProps) {
  const rows = Children.toArray(children);
  if (rows.length === 0) return null;
  return (
    <section>
      {title && <ListHeader title={title} isFirst={isFirst} />}
      <div className={css.rows} data-divided={isDivided || undefined}>
        {rows}
      </div>
    </section>
  );
}

/** Its rows are `DecorationListItem`s. */
export function InfoSection({ title, isFirst, children }: Omit<SectionProps, 'isDivided'>) {
  const rows = Children.toArray(children);
  if (rows.length === 0) return null;
  return (
    <section>
      {title && <ListHeader title={title} isFirst={isFirst} />}
      {rows.map((row, index) => (
        <ItemPositionProvider
          key={isValidElement(row) ? row.key : index}
          position={itemPosition(index, rows)}
        >
          {row}
        </ItemPositionProvider>
      ))}
    </section>
  );
}

/** Fills the page and scrolls. */
export function ListView({ children }: { children: ReactNode }) {
  return <div className={css.list}>{children}</div>;
}
