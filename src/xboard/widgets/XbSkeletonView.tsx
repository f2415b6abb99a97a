/** Placeholders while data loads: a shimmering bar, and the three page layouts made of bars. */
import type { ReactNode } from 'react';
import { XbCard } from './XbCard.tsx';
import css from './XbSkeletonView.module.css';

export type XbSkeletonKind = 'list' | 'detail' | 'invite';

interface XbSkeletonBarProps {
  /** Pixels, or a percentage of the parent such as `'55%'`. */
  width?: number | string;
  height: number;
  radius?: number;
}

export function XbSkeletonBar({ width = '100%', height, radius = 8 }: XbSkeletonBarProps) {
  return <div className={css.bar} style={{ width, height, borderRadius: radius }} />;
}

/**
 * One of three branches draws, depending on `kind`. The frame around them is the single
 * progressbar that screen readers announce, since the bars themselves hold no text.
 */
export function XbSkeletonView({ kind }: { kind: XbSkeletonKind }) {
  // The line counts 2, 4 and 3 double as React keys, so they have to stay distinct. `invite` puts
  // one hero card and four stat cells above two of the same cards that `list` shows five of.
  return (
    <div className={css.view} data-kind={kind} role="progressbar" aria-label="加载中">
      {kind === 'list' && repeat(5, ListCard)}
      {kind === 'detail' && [2, 4, 3].map((lines) => <DetailCard key={lines} lines={lines} />)}
      {kind === 'invite' && (
        <>
          <HeroCard />
          <div className={css.stats}>{repeat(4, StatCell)}</div>
          {repeat(2, ListCard)}
        </>
      )}
    </div>
  );
}

/**
 * Index keys are enough, because the parts hold no state and never change their order. `Part` is
 * rendered without props, so a part that needs some, like `DetailCard`, has to be mapped by hand.
 */
const repeat = (count: number, Part: () => ReactNode) =>
  Array.from({ length: count }, (_, index) => <Part key={index} />);

function ListCard() {
  return (
    <XbCard padding={14} className={css.listCard}>
      <XbSkeletonBar height={38} />
      <div className={css.lines}>
        <XbSkeletonBar width="55%" height={13} />
        <XbSkeletonBar width="78%" height={11} />
      </div>
      <XbSkeletonBar height={15} />
    </XbCard>
  );
}

/**
 * `lines` leaves out the heading bar: with 4, the card gets one bar of 96 pixels and below it four
 * pairs.
 */
function DetailCard({ lines }: { lines: number }) {
  return (
    <XbCard className={css.detailCard}>
      <XbSkeletonBar width={96} height={15} />
      {repeat(lines, DetailLine)}
    </XbCard>
  );
}

function DetailLine() {
  return (
    <div className={css.detailLine}>
      <XbSkeletonBar width={64} height={12} />
      <XbSkeletonBar width={80} height={12} />
    </div>
  );
}

function HeroCard() {
  return (
    <XbCard className={css.hero}>
      <div className={css.amounts}>
        <div className={css.lines}>
          <XbSkeletonBar width="50%" height={12} />
          <XbSkeletonBar width={130} height={28} />
        </div>
        <div className={css.rule} />
        <div className={css.lines}>
          <XbSkeletonBar width="60%" height={12} />
          <XbSkeletonBar width={90} height={24} />
        </div>
      </div>
      <XbSkeletonBar height={44} radius={16} />
      <XbSkeletonBar height={44} radius={16} />
    </XbCard>
  );
}

function StatCell() {
  return (
    <XbCard padding={14} className={css.stat}>
      <XbSkeletonBar height={26} />
      <XbSkeletonBar width="70%" height={12} />
      <XbSkeletonBar width={60} height={20} />
    </XbCard>
  );
}
