/** How a route appears and disappears. */
export interface Motion {
  duration: number;
  easing: string;
  surface: PropertyIndexedKeyframes | Keyframe[];
  backdrop: PropertyIndexedKeyframes;
}

export type RouteMotion = Record<'enter' | 'leave', Motion>;
