/**
 * Repeatedly kills the host during writes: every confirmed write must survive, and no file may be left half
 * written. `npm run soak COUNT` runs many rounds, `npm test` a few.
 */
import { readdir } from 'node:fs/promises';
import { expect, test, vi } from 'vitest';
import { bridge, attachHost } from '../bridge/client.ts';
import { Statement } from '../bridge/contract.ts';
import { randomFrom } from '../testing/random.ts';
import { socketFrom, startHost, type TestHost } from '../testing/start-host.ts';

/**
 * Starts a host on the same folder round after round, checks what survived the last kill, and lets
 * three counters write until the next one. The counters cover a file, the preferences and a
 * database. Each stores its number redundantly, so a partial write shows as a disagreement, while
 * `Counter` tracks the range in which the stored number must lie.
 */
const rounds = Number(process.env.LUMVANE_SOAK ?? 5);

/** A value that increases with each write; tracks the last one requested and the last one confirmed. */
class Counter {
  requested = 0;
  confirmed = 0;
  constructor(
    readonly write: (value: number) => Promise<unknown>,
    readonly read: () => Promise<number>,
  ) {}

  /** Writes until the host is gone. */
  async run(): Promise<void> {
    try {
      for (;;) {
        // Raised before the write, while `confirmed` follows after it. If the kill hits write 8,
        // `requested` is 8 and `confirmed` 7, and finding either is correct.
        const value = ++this.requested;
        await this.write(value);
        this.confirmed = value;
      }
    } catch (error) {
      // Losing the host is the expected end of the loop; an error with another code fails the
      // test.
      expect(error).toMatchObject({ code: 'lost' });
    }
  }

  async check(): Promise<void> {
    const found = await this.read();
    expect(found).toBeGreaterThanOrEqual(this.confirmed);
    expect(found).toBeLessThanOrEqual(this.requested);
    // A write whose confirmation was lost may have been stored. Once it has been read, it must
    // survive later kills too.
    this.confirmed = found;
  }
}

const sql = async (...statements: [sql: string, ...values: unknown[]][]) => {
  const all = statements.map(([text, ...values]) => Statement({ sql: text, values }));
  return bridge.call('sql.run', 'soak.sqlite', all);
};

const counters = () => [
  new Counter(
    (value) => bridge.call('file.write', 'files/one', `${value} `.repeat(20_000)),
    async () => {
      // Before the first write there is no file, which counts as 20,000 zeros. A cut-off file
      // fails on the number of words, a mixture of two writes on the set's size.
      const words = ((await bridge.call('file.readText', 'files/one')) ?? '0 '.repeat(20_000))
        .trim()
        .split(' ');
      expect(words).toHaveLength(20_000);
      expect(new Set(words).size).toBe(1);
      return Number(words[0]);
    },
  ),
  new Counter(
    (value) => bridge.call('preferences.write', new Map([['a', value], ['b', value]])), // prettier-ignore
    async () => {
      const { a = 0, b = 0 } = await bridge.call('preferences.read');
      expect(a).toBe(b);
      return Number(a);
    },
  ),
  new Counter(
    (value) => sql(['UPDATE left SET n = ?', value], ['UPDATE right SET n = ?', value]),
    async () => {
      const [left, right] = await sql(['SELECT n FROM left'], ['SELECT n FROM right']);
      expect(left).toEqual(right);
      return Number(left?.[0]?.[0]);
    },
  ),
];

test(`no confirmed write is lost in ${rounds} kills`, { timeout: rounds * 30_000 }, async () => {
  // Seeded with the number of rounds, so equal counts use the same sequence of pauses.
  const random = randomFrom(rounds);
  const all = counters();
  let host: TestHost | null = null;
  for (let round = 0; round < rounds; round++) {
    host = await startHost(host ? { folder: host.folder } : {});
    const disconnect = attachHost(host, socketFrom(host.address));
    // The folder outlives the kills, so the tables are created just once.
    if (round === 0)
      for (const table of ['left', 'right'])
        await sql([`CREATE TABLE ${table} (n INTEGER)`], [`INSERT INTO ${table} VALUES (0)`]);
    for (const counter of all) await counter.check();
    // Not awaited yet, because these loops end only when the kill below cuts them off.
    const writing = all.map((counter) => counter.run());
    await vi.waitFor(() => expect(all.every((counter) => counter.confirmed > 0)).toBe(true));
    await new Promise((resolve) => setTimeout(resolve, 20 + random() * 100));
    await host.kill();
    await Promise.all(writing);
    disconnect();
  }
  // Without this further start the effect of the last kill would go unchecked.
  host = await startHost({ folder: host!.folder });
  const disconnect = attachHost(host, socketFrom(host.address));
  for (const counter of all) await counter.check();
  disconnect();
  // Any other name here would be a leftover of an interrupted write.
  expect(await readdir(`${host.facts.home}/files`)).toEqual(['one']);
  await host.stop();
});
