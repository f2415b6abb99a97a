/** The frame of every card on the dashboard. */
import type { ReactNode } from 'react';
import { CommonCard } from '../../widgets/card/CommonCard.tsx';
import type { Info } from '../../widgets/card/InfoHeader.tsx';
import css from './DashboardCard.module.css';

interface DashboardCardProps {
  /** Height in rows. Two one-row cards line up with a two-row card. */
  rows: 1 | 2;
  info?: Info;
  onPressed?: () => void;
  children: ReactNode;
}

export function DashboardCard({ rows, children, ...card }: DashboardCardProps) {
  return (
    <div className={css.frame} style={{ '--rows': rows }}>
      <CommonCard {...card}>
        <div className={css.content}>{children}</div>
      </CommonCard>
    </div>
  );
}

/** The main value of a one-row card. */
export function CardValue({ children }: { children: ReactNode }) {
  return <div className={css.value}>{children}</div>;
}
