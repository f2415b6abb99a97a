/** The bar under the tabs on narrow screens. */
import { Icon } from '../../widgets/Icon.tsx';
import type { Destination, DestinationId } from './tab-props.ts';
import css from './XbBottomBar.module.css';

/**
 * One shape serves both this bar and the rail, so the shell can hand the same object to either.
 * `onSelected` is called even for the item that is already current, and the shell then closes the
 * pages open above the tabs.
 */
export interface DestinationChoice {
  destinations: readonly Destination[];
  current: DestinationId;
  onSelected: (id: DestinationId) => void;
}

export function XbBottomBar({ destinations, current, onSelected }: DestinationChoice) {
  return (
    <nav className={css.bar}>
      {destinations.map(({ id, label, icon, selectedIcon }) => (
        <button
          key={id}
          type="button"
          className={css.slot}
          aria-current={id === current ? 'page' : undefined}
          onClick={() => onSelected(id)}
        >
          <span className={css.pill}>
            <Icon svg={id === current ? selectedIcon : icon} />
          </span>
          {label}
        </button>
      ))}
    </nav>
  );
}
