/** An immutable list that keeps only its newest items, oldest first. `with` returns a new list. */
export class FixedList<T> {
  readonly list: readonly T[];

  /** A `maxLength` of 0 means unbounded. */
  constructor(
    readonly maxLength = 0,
    list: readonly T[] = [],
  ) {
    this.list = maxLength > 0 ? list.slice(-maxLength) : list;
  }

  with(...items: T[]): FixedList<T> {
    return new FixedList(this.maxLength, [...this.list, ...items]);
  }
}
