/** One measured figure. Those with a bound fail the run when they miss it. */
export interface Figure {
  name: string;
  value: number;
  /** The most it may be. */
  bound?: number;
  /** The least it may be. */
  atLeast?: number;
}

/** Median time of one run in milliseconds. Contestants take turns, so that a busy machine slows them alike. */
export async function compare<N extends string>(
  runs: number,
  contestants: Record<N, () => unknown>,
): Promise<Record<N, number>> {
  const names = Object.keys(contestants) as N[];
  const times = Object.fromEntries(names.map((name) => [name, []])) as unknown as Record<N, number[]>;
  for (let run = 0; run <= runs; run++)
    for (const name of names) {
      const start = performance.now();
      await contestants[name]();
      // The first run warms up.
      if (run > 0) times[name].push(performance.now() - start);
    }
  return Object.fromEntries(names.map((name) => [name, median(times[name])])) as Record<N, number>;
}

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? 0;
}
