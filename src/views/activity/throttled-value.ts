import { useStore, type Atom } from 'jotai';
import { useEffect, useState } from 'react';
import { throttler } from '../../common/timing.ts';

/** In milliseconds. */
const pause = 300;

/** The value of an atom that may change many times a second; the component follows it a few times only. */
export function useThrottledValue<T>(source: Atom<T>): T {
  const store = useStore();
  const [value, setValue] = useState(() => ({ now: store.get(source) }));
  useEffect(() => {
    const take = () =>
      setValue((last) => (last.now === store.get(source) ? last : { now: store.get(source) }));
    const throttle = throttler(pause);
    const stop = store.sub(source, () => throttle.call(take));
    // It may have changed before this listener was there.
    take();
    return () => {
      stop();
      throttle.cancel();
    };
  }, [store, source]);
  return value.now;
}
