/** What a destination of the shell is, and what it gets from the shell. */
import type { ComponentType } from 'react';
import type { XbLine } from './nodes/node-groups.ts';

export type DestinationId = 'home' | 'nodes' | 'mine' | 'settings';

export interface Destination {
  id: DestinationId;
  label: string;
  icon: string;
  selectedIcon: string;
  View: ComponentType<TabProps>;
  /** Offered by the rail, but not by the bottom bar. */
  isRailOnly?: boolean;
}

export interface TabProps {
  /** False while the tab only slides past. A hidden tab keeps its state, but its effects are stopped. */
  isActive: boolean;
  /** The line that the nodes tab should reveal. Each jump makes a new object, also to the same line. */
  nodeTarget: XbLine | null;
  onLogin: () => void;
  onGoToMine: () => void;
  onOpenNodes: (line: XbLine | null) => void;
  /** Undefined while no update is on offer. */
  onOpenUpdate: (() => void) | undefined;
}
