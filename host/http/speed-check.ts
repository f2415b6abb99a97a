/**
 * Tells a response that trickles from a large one on a slow network. Only the time spent waiting for the server counts, as
 * the page may read more slowly than the server sends.
 */
export class SpeedCheck {
  readonly #period: number;
  #waitingSince: number | null = null;
  #waited = 0;
  #received = 0;

  /** In milliseconds; 0 disables the check. */
  constructor(period: number) {
    this.#period = period;
  }

  wait(): void {
    this.#waitingSince ??= performance.now();
  }

  /** Call it for each chunk. Returns whether the last period brought less than a byte a millisecond. */
  isTooSlow(length: number): boolean {
    const now = performance.now();
    this.#waited += now - (this.#waitingSince ?? now);
    this.#waitingSince = null;
    this.#received += length;
    if (this.#period === 0 || this.#waited < this.#period) return false;
    const isTooSlow = this.#received < this.#waited;
    this.#waited = 0;
    this.#received = 0;
    return isTooSlow;
  }
}
