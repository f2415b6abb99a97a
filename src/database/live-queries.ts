/** Queries that rerun and publish their result after each change to the tables they read. */
import { isLost } from '../../bridge/contract.ts';

interface LiveQuery {
  sql: string;
  /** Discards the results of reads in flight. */
  invalidate(): void;
  refresh(): Promise<void>;
}

export class LiveQueries {
  readonly #queries = new Set<LiveQuery>();

  /** `changedWith` returns the tables to which deletes from the given table cascade. */
  constructor(private readonly changedWith: (table: string) => readonly string[]) {}

  /** Returns the unsubscribe function. */
  watch<T>(
    sql: string,
    read: (isWanted: () => boolean) => Promise<T>,
    publish: (result: T) => void,
  ): () => void {
    let round = 0;
    const query: LiveQuery = {
      sql,
      invalidate() {
        round++;
      },
      async refresh() {
        const own = ++round;
        try {
          const result = await read(() => own === round);
          if (own === round) publish(result);
        } catch (error) {
          if (own !== round) return;
          if (!isLost(error)) throw error;
          await query.refresh(); // waits until the host is back
        }
      },
    };
    this.#queries.add(query);
    void query.refresh();
    return () => {
      this.#queries.delete(query);
      query.invalidate();
    };
  }

  /**
   * Runs a database change. Reads already in flight would show the old rows again, so they are discarded. The queries
   * rerun even after a failure, which rolls back optimistic updates.
   */
  async change<T>(statements: readonly string[], run: () => Promise<T>): Promise<T> {
    const tables = new Set(statements.flatMap((sql) => this.#changedTables(sql)));
    const touched = [...this.#queries].filter(({ sql }) =>
      [...tables].some((table) => sql.includes(`"${table}"`)),
    );
    for (const query of touched) query.invalidate();
    try {
      return await run();
    } finally {
      for (const query of touched) if (this.#queries.has(query)) void query.refresh();
    }
  }

  #changedTables(sql: string): string[] {
    const [, deletes, table] = /^\s*(?:insert into|update|(delete) from) "(\w+)"/i.exec(sql) ?? [];
    if (table === undefined) return [];
    return deletes ? [table, ...this.changedWith(table)] : [table];
  }
}
