/** The frame of a destination on wide screens: its title bar, and how wide its content gets. */
import type { ReactNode } from 'react';
import { useIsWide } from '../widgets/XbArea.tsx';
import css from './XbContentHeader.module.css';

/** Whether a tab has room for its wide layout, and the width that its content may take there. */
export function useTabLayout() {
  const [isWide, isWider, isWidest] = [useIsWide(840), useIsWide(1680), useIsWide(2400)];
  return { isWide, maxWidth: isWidest ? 1480 : isWider ? 1240 : 1000 };
}

interface XbContentHeaderProps {
  title: string;
  /** Right after the title. */
  accessory?: ReactNode;
  /** At the far end. */
  trailing?: ReactNode;
  maxWidth?: number;
}

export function XbContentHeader({ title, accessory, trailing, maxWidth }: XbContentHeaderProps) {
  return (
    <header className={css.header}>
      <div className={css.row} style={{ maxWidth }}>
        <h1 className={css.title}>{title}</h1>
        {accessory}
        <span className={css.space} />
        {trailing}
      </div>
    </header>
  );
}
