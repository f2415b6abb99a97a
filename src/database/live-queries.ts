/** Queries whose answer is handed on anew after each change of what they read. */
import { isLost } from '../../bridge/contract.ts';

interface LiveQuery {
  sql: string;
  /** Nobody wants the answers that are under way any more. */
  outdate(): void;
  ask(): Promise<void>;
}

export class LiveQueries {
  readonly #queries = new Set<LiveQuery>();

  /** `changedWith` names the tables from which rows disappear with those of the given one. */
  constructor(private readonly changedWith: (table: string) => readonly string[]) {}

  /** Answers the function that ends it. */
  watch<T>(
    sql: string,
    read: (isWanted: () => boolean) => Promise<T>,
    publish: (answer: T) => void,
  ): () => void {
    let round = 0;
    const query: LiveQuery = {
      sql,
      outdate() {
        round++;
      },
      async ask() {
        const own = ++round;
        try {
          const answer = await read(() => own === round);
          if (own === round) publish(answer);
        } catch (error) {
          if (own !== round) return;
          if (!isLost(error)) throw error;
          await query.ask(); // waits until the phone is there again
        }
      },
    };
    this.#queries.add(query);
    void query.ask();
    return () => {
      this.#queries.delete(query);
      query.outdate();
    };
  }

  /**
   * Runs a change of the database. An answer that is asked for before it would show the old rows again, so it counts no
   * more from here on. After a failure the queries are asked as well: who showed the change already is put right.
   */
  async change<T>(statements: readonly string[], run: () => Promise<T>): Promise<T> {
    const tables = new Set(statements.flatMap((sql) => this.#changedTables(sql)));
    const touched = [...this.#queries].filter(({ sql }) =>
      [...tables].some((table) => sql.includes(`"${table}"`)),
    );
    for (const query of touched) query.outdate();
    try {
      return await run();
    } finally {
      for (const query of touched) if (this.#queries.has(query)) void query.ask();
    }
  }

  #changedTables(sql: string): string[] {
    const [, deletes, table] = /^\s*(?:insert into|update|(delete) from) "(\w+)"/i.exec(sql) ?? [];
    if (table === undefined) return [];
    return deletes ? [table, ...this.changedWith(table)] : [table];
  }
}
