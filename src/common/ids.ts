const { timeOrigin } = performance;
/** Bound now, so that tests which set the clock of others never move this one. */
const timeSinceStart = performance.now.bind(performance);
/** Monotonic while the app runs, unlike Date.now(). */
const steadyClock = () => timeOrigin + timeSinceStart();

const epoch = Date.UTC(2024, 0);
const worker = 1n << 12n;
const lastSequence = 0xfff;

/** Generates unique, time-ordered IDs for stored items. */
export class Snowflake {
  #lastTime = -1;
  #sequence = 0;

  constructor(private readonly clock: () => number = steadyClock) {}

  nextId(): bigint {
    let time = Math.floor(this.clock());
    if (time < this.#lastTime) {
      const difference = this.#lastTime - time;
      throw new Error(`Clock moved backwards. Refusing to generate id for ${difference} milliseconds`);
    }
    if (time > this.#lastTime) this.#sequence = 0;
    else if (this.#sequence < lastSequence) this.#sequence++;
    else {
      while (time <= this.#lastTime) time = Math.floor(this.clock());
      this.#sequence = 0;
    }
    this.#lastTime = time;
    return (BigInt(time - epoch) << 22n) | worker | BigInt(this.#sequence);
  }
}

export const snowflake = new Snowflake();

/** A unique string for short-lived things: the time in microseconds and eight random letters. */
export function timestampId(): string {
  const letters = Array.from({ length: 8 }, () => String.fromCharCode(97 + Math.floor(Math.random() * 26)));
  return Math.floor(steadyClock() * 1000) + letters.join('');
}
