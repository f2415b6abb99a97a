/** Looks up a host name by exact match, suffix and keyword. Lookup time does not grow with the entries. */
export class NameTable<T> {
  readonly #names = new Map<string, T>();
  readonly #suffixes = new Map<string, T>();
  readonly #words = new Map<string, T>();
  readonly #wordLengths = new Set<number>();

  /** The first value added for a key wins. */
  addName(name: string, value: T): void {
    addFirst(this.#names, name, value);
  }

  /** Matches the domain and all its subdomains. */
  addSuffix(domain: string, value: T): void {
    addFirst(this.#suffixes, domain, value);
  }

  /** Matches every name that contains the word. */
  addWord(word: string, value: T): void {
    addFirst(this.#words, word, value);
    this.#wordLengths.add(word.length);
  }

  find(name: string): T[] {
    const found = [this.#names.get(name), this.#suffixes.get(name)];
    for (let dot = name.indexOf('.'); dot >= 0; dot = name.indexOf('.', dot + 1))
      found.push(this.#suffixes.get(name.slice(dot + 1)));
    for (const length of this.#wordLengths)
      for (let end = length; end <= name.length; end++)
        found.push(this.#words.get(name.slice(end - length, end)));
    return found.filter((value) => value !== undefined);
  }
}

function addFirst<T>(table: Map<string, T>, name: string, value: T): void {
  const key = name.toLowerCase();
  if (!table.has(key)) table.set(key, value);
}
