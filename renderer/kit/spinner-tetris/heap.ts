/**
 * A binary heap in one array: the children of place n are at 2n + 1 and 2n + 2, and no entry ranks
 * below its parent. Push lifts an entry from the end, pop sinks the last one from the top.
 */
interface Entry<Value> {
  rank: number;
  value: Value;
}

/** Gives back its entries by rank, the lowest first. */
export class Heap<Value> {
  readonly #entries: Entry<Value>[] = [];

  push(rank: number, value: Value) {
    const entry = { rank, value };
    let place = this.#entries.length;
    while (place > 0) {
      const above = (place - 1) >> 1;
      const parent = this.#entries[above];
      if (!parent || parent.rank <= rank) break;
      this.#entries[place] = parent;
      place = above;
    }
    this.#entries[place] = entry;
  }

  pop(): Entry<Value> | undefined {
    const top = this.#entries[0];
    const entry = this.#entries.pop();
    // With a single entry the last one is the top itself; an empty heap gives undefined.
    if (!entry || entry === top) return top;
    let place = 0;
    for (;;) {
      const left = 2 * place + 1;
      const [first, second] = [this.#entries[left], this.#entries[left + 1]];
      let [next, child] = [place, entry];
      if (first && first.rank < child.rank) [next, child] = [left, first];
      if (second && second.rank < child.rank) [next, child] = [left + 1, second];
      this.#entries[place] = child;
      if (next === place) return top;
      place = next;
    }
  }
}
