/** One member of a group: name, delay and check mark. */
import boltIcon from '@material-design-icons/svg/round/bolt.svg?raw';
import checkIcon from '@material-design-icons/svg/round/check_circle.svg?raw';
import { useAtomValue, useStore } from 'jotai';
import { memo } from 'react';
import { isComputedSelection, takesPick } from '../../../models/picked-proxy.ts';
import { Pressable } from '../../../widgets/card/Pressable.tsx';
import { Icon } from '../../../widgets/Icon.tsx';
import { XbSpinner } from '../../widgets/XbSpinner.tsx';
import { XbTag } from '../../widgets/XbTag.tsx';
import { displayLatency, nodeDelayProvider, pickNode, testNode } from './delay-tests.ts';
import { XbNodesAdapter, type XbGroupSummary } from './node-groups.ts';
import css from './NodeRow.module.css';

/**
 * Memoised, so a new render of the list reaches only rows whose group or node changed; a new
 * selection comes through the atom below instead.
 */
export const NodeRow = memo(function NodeRow({ group, node }: { group: XbGroupSummary; node: string }) {
  const store = useStore();
  const selection = useAtomValue(XbNodesAdapter.selection(group.name));
  const isAutomatic = isComputedSelection(group.kind);
  const canPick = takesPick(group.kind);
  // A group that takes no pick shows no check mark, even when its selection names this node.
  const isSelected = canPick && selection.node === node;
  // True while the group itself has settled on this node. After a pin the same node stays selected
  // but loses the tag and the suffix in its label.
  const isAutomaticChoice = isSelected && isAutomatic && !selection.isPinned;
  return (
    <div className={css.node} data-selected={isSelected || undefined}>
      <Pressable
        label={isAutomaticChoice ? `${node} 自动` : node}
        isSelected={isSelected}
        onPressed={canPick ? () => void pickNode(store, group, node) : undefined}
      >
        <span className={css.name}>{node}</span>
        {isAutomaticChoice && <XbTag text="自动" />}
        <DelayButton node={node} testUrl={group.testUrl} />
        {isSelected && <Icon svg={checkIcon} size={20} />}
      </Pressable>
    </div>
  );
});

/** It stays a button while the node is measured, so that it keeps the focus. */
function DelayButton({ node, testUrl }: { node: string; testUrl: string | null }) {
  const store = useStore();
  // The key is the pair of node and test URL, so results for one node under two URLs are kept
  // apart.
  const delay = useAtomValue(nodeDelayProvider([node, testUrl]));
  const isTesting = delay === 0;
  // Both null and 0 give no result here; isTesting then decides between the bolt and the spinner.
  const result = delay ? resultOf(delay) : null;
  return (
    <button
      type="button"
      className={css.delay}
      data-level={result?.level}
      aria-label={`${node} ${result?.text ?? (isTesting ? '测速中' : '测试延迟')}`}
      aria-disabled={isTesting || undefined}
      onClick={isTesting ? undefined : () => void testNode(store, node, testUrl)}
    >
      {result?.text ?? (isTesting ? <XbSpinner /> : <Icon svg={boltIcon} size={18} />)}
    </button>
  );
}

/**
 * The level is judged on the full round trip while the text shows half of it: 599 gives "299 ms"
 * and fast, 600 gives "300 ms" and slow. Zero must not be passed in, as it marks a running
 * measurement.
 */
const resultOf = (delay: number) =>
  delay < 0
    ? { text: '超时', level: 'timeout' }
    : { text: `${displayLatency(delay)} ms`, level: delay < 600 ? 'fast' : 'slow' };
