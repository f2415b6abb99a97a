/** One measured figure. Those with a bound fail the run when they miss it. */
export interface Figure {
  name: string;
  value: number;
  /** Upper bound. */
  bound?: number;
  /** Lower bound. */
  atLeast?: number;
}

/** Returns each candidate's median time in milliseconds. Runs are interleaved, so load affects all alike. */
export async function compare<N extends string>(
  runs: number,
  candidates: Record<N, () => unknown>,
): Promise<Record<N, number>> {
  const names = Object.keys(candidates) as N[];
  const times = Object.fromEntries(names.map((name) => [name, []])) as unknown as Record<N, number[]>;
  for (let run = 0; run <= runs; run++)
    for (const name of names) {
      const start = performance.now();
      await candidates[name]();
      // The first run warms up.
      if (run > 0) times[name].push(performance.now() - start);
    }
  return Object.fromEntries(names.map((name) => [name, median(times[name])])) as Record<N, number>;
}

export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)] ?? 0;
}
