/** One chip for each group: a row above the nodes, or a rail beside them that also counts the members. */
import { useLayoutEffect, useRef } from 'react';
import type { XbGroupSummary } from './node-groups.ts';
import css from './GroupChooser.module.css';

interface GroupChooserProps {
  groups: readonly XbGroupSummary[];
  chosen: string;
  isRail: boolean;
  onChosen: (name: string) => void;
}

export function GroupChooser({ groups, chosen, isRail, onChosen }: GroupChooserProps) {
  const chosenChip = useRef<HTMLButtonElement>(null);
  // A jump may choose a group that is out of view. `scrollIntoView` would also move the tabs while they slide.
  useLayoutEffect(() => {
    const chip = chosenChip.current!;
    const list = chip.parentElement!;
    const reveal = (offset: number, start: number, spare: number) =>
      Math.min(start - 16, Math.max(offset, start - spare + 16));
    list.scrollLeft = reveal(list.scrollLeft, chip.offsetLeft, list.clientWidth - chip.offsetWidth);
    list.scrollTop = reveal(list.scrollTop, chip.offsetTop, list.clientHeight - chip.offsetHeight);
  }, [chosen, isRail]);
  return (
    <div className={isRail ? css.rail : css.row} role="group" aria-label="线路分组">
      {isRail && <h2>线路分组</h2>}
      {groups.map(({ name, nodes }) => (
        <button
          key={name}
          ref={name === chosen ? chosenChip : undefined}
          type="button"
          className={css.chip}
          aria-pressed={name === chosen}
          onClick={() => onChosen(name)}
        >
          <span className={css.name}>{name}</span>
          {isRail && <span className={css.count}>{nodes.length}</span>}
        </button>
      ))}
    </div>
  );
}
