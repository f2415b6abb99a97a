/** Finds what is stored for a name, for the domains it lies in and for words in it, however much there is. */
export class NameTable<T> {
  readonly #names = new Map<string, T>();
  readonly #suffixes = new Map<string, T>();
  readonly #words = new Map<string, T>();
  readonly #wordLengths = new Set<number>();

  /** Of several values for one key the first stays. */
  addName(name: string, value: T): void {
    addFirst(this.#names, name, value);
  }

  /** For the domain itself and everything below it. */
  addSuffix(domain: string, value: T): void {
    addFirst(this.#suffixes, domain, value);
  }

  /** For every name that holds the word. */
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
