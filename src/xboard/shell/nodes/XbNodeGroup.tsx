/** The nodes of one group, with the test of all of them. */
import boltIcon from '@material-design-icons/svg/round/bolt.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useTheme } from '../../../theme/Theme.tsx';
import { tween } from '../../../theme/tween.ts';
import { useDrawnPart } from '../../../views/proxies/use-long-list.ts';
import { useCooldownSince } from '../../widgets/guards.ts';
import { XbCenterToast } from '../../widgets/XbCenterToast.tsx';
import { ThrottledButton } from '../ThrottledButton.tsx';
import { groupTestEndProvider, groupTestProgressProvider, testGroup } from './delay-tests.ts';
import { GroupKindChip } from './GroupKindChip.tsx';
import type { XbGroupSummary, XbLine } from './node-groups.ts';
import { NodeRow } from './NodeRow.tsx';
import css from './XbNodeGroup.module.css';

interface XbNodeGroupProps {
  group: XbGroupSummary;
  /**
   * Rows are computed by dividing by this number, so it must be at least 1.
   */
  columns: number;
  /** Its node is scrolled to the middle, once for each object. */
  target: XbLine | null;
}

export function XbNodeGroup(props: XbNodeGroupProps) {
  return (
    <>
      <div className={css.header}>
        <GroupKindChip kind={props.group.kind} />
        <GroupTestButton group={props.group} />
      </div>
      <NodeList {...props} />
    </>
  );
}

/**
 * In pixels; used both as the CSS gap and in the stride, which must agree or the drawn rows drift
 * from their computed places.
 */
const gap = 9;

/** Renders only the rows in and near the viewport. */
function NodeList({ group, columns, target }: XbNodeGroupProps) {
  // State instead of a ref, because the hooks below must run again once the element exists.
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const { from, to } = useDrawnPart(scroller);
  // All rows have this one height, which lets positions be computed without measuring: a text
  // scale of 1 gives 52, and 1.5 gives 65.
  const height = Math.round(26 * (1 + useTheme().textScale));
  const stride = height + gap;
  // With two columns and a stride of 61, index 2001 is in row 1000 and starts at 61000.
  const topOf = (index: number) => Math.floor(index / columns) * stride;
  // It is -1 without a target and also when the node is not in this group; then nothing is
  // scrolled.
  const targetIndex = useMemo(() => (target ? group.nodes.indexOf(target.node) : -1), [group, target]);
  useScrollToMiddle(scroller, targetIndex < 0 ? null : topOf(targetIndex) + height / 2, target);

  // Rounded down to the start of a row, so that nodes keep their column: from 130 with stride 61
  // and two columns gives row 2 and index 4.
  const first = Math.max(0, Math.floor(from / stride)) * columns;
  const rowCount = Math.ceil(group.nodes.length / columns);
  // The height is that of the full list, so the scroll range does not depend on how many rows are
  // drawn. The padding takes the place of the skipped rows and is capped for a list that has
  // become shorter.
  const style = { '--columns': columns, '--height': `${height}px`, gap, height: rowCount * stride };
  return (
    <div ref={setScroller} className={css.list} role="group" aria-label={group.name}>
      <div className={css.rows} style={{ ...style, paddingTop: Math.min(topOf(first), style.height) }}>
        {group.nodes.slice(first, Math.ceil(to / stride) * columns).map((node, index) => (
          <NodeRow key={first + index} group={group} node={node} />
        ))}
      </div>
    </div>
  );
}

/** Scrolls once for each request: effects run again whenever the tab is shown, which must not move the list. */
function useScrollToMiddle(scroller: HTMLElement | null, offset: number | null, request: object | null) {
  const served = useRef<object>(null);
  useEffect(() => {
    // A request whose node is not listed yet stays unserved and is carried out when an offset
    // appears.
    if (!scroller || offset === null || served.current === request) return;
    const { scrollTop: start, clientHeight, scrollHeight } = scroller;
    // Kept within the scroll range, so a row near either end is brought as close to the middle as
    // possible, and a list that fits stays at 0.
    const end = Math.max(0, Math.min(offset - clientHeight / 2, scrollHeight - clientHeight));
    // The result of tween serves as the cleanup of the effect. The request counts as served only
    // at progress 1, so a run that was cut short starts again.
    return tween(320, (progress) => {
      scroller.scrollTo({ top: start + (end - start) * easeOutCubic(progress) });
      if (progress === 1) served.current = request;
    });
  }, [scroller, offset, request]);
}

/**
 * Fast at first and slow at the end: half of the time covers 0.875 of the way.
 */
const easeOutCubic = (progress: number) => 1 - (1 - progress) ** 3;

function GroupTestButton({ group }: { group: XbGroupSummary }) {
  const store = useStore();
  const progress = useAtomValue(groupTestProgressProvider(group.name));
  // The progress belongs to this group, but the end time to all of them, so every group's button
  // counts down together.
  const secondsLeft = useCooldownSince(useAtomValue(groupTestEndProvider));
  // Only the cooldown needs a message; a running test already shows in the label.
  async function test() {
    if ((await testGroup(store, group)) === 'coolingDown')
      XbCenterToast.showBrief('延迟刚刚测试过，请勿频繁测试，您可以点击单个节点进行测试延迟');
  }
  return (
    <ThrottledButton
      icon={boltIcon}
      label="测延迟"
      busyLabel={progress && `测速中 ${progress.finished}/${progress.total}`}
      secondsLeft={secondsLeft}
      onPressed={() => void test()}
    />
  );
}
