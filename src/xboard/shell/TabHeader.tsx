/** The title of the nodes or mine tab with its button: a plain row when narrow, the title bar when wide. */
import type { ReactNode } from 'react';
import { useTabLayout, XbContentHeader } from './XbContentHeader.tsx';
import css from './TabHeader.module.css';

export function TabHeader({ title, children }: { title: string; children: ReactNode }) {
  const { isWide, maxWidth } = useTabLayout();
  if (isWide) return <XbContentHeader title={title} trailing={children} maxWidth={maxWidth} />;
  return (
    <header className={css.header}>
      <h1>{title}</h1>
      {children}
    </header>
  );
}
