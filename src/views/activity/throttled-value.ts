import { useStore, type Atom } from 'jotai';
import { useEffect, useState } from 'react';
import { throttler } from '../../common/timing.ts';

/** In milliseconds. */
const pause = 300;

/** Returns the value of a frequently changing atom, throttled to a few renders per second. */
export function useThrottledValue<T>(source: Atom<T>): T {
  const store = useStore();
  const [value, setValue] = useState(() => ({ now: store.get(source) }));
  useEffect(() => {
    const take = () =>
      setValue((last) => (last.now === store.get(source) ? last : { now: store.get(source) }));
    const throttle = throttler(pause);
    const stop = store.sub(source, () => throttle.call(take));
    // The value may have changed between rendering and subscribing.
    take();
    return () => {
      stop();
      throttle.cancel();
    };
  }, [store, source]);
  return value.now;
}
