/** A value that lives outside the store and tells its listeners about each change. */
export class Watched<T> {
  readonly #listeners = new Set<() => void>();

  constructor(private value: T) {}

  readonly get = () => this.value;

  set(value: T) {
    if (Object.is(value, this.value)) return;
    this.value = value;
    for (const heard of this.#listeners) heard();
  }

  /** Answers the function that ends it. */
  readonly listen = (heard: () => void) => {
    this.#listeners.add(heard);
    return () => void this.#listeners.delete(heard);
  };
}
