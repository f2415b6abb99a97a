/** Layout components shared by the gallery's topics. */
import type { ReactNode } from 'react';
import css from './Gallery.module.css';

export function TopicPage({ children }: { children: ReactNode }) {
  return <div className={css.topicPage}>{children}</div>;
}

interface PartProps {
  title: string;
  /** Lays the widgets out in a row. */
  isRow?: boolean;
  children: ReactNode;
}

export function Part({ title, isRow, children }: PartProps) {
  return (
    <section className={css.part} aria-label={title}>
      <h2 className={css.title}>{title}</h2>
      {isRow ? <div className={css.row}>{children}</div> : children}
    </section>
  );
}
