/** Gives the same picks for the same seed, on every machine. */
export class Random {
  #state: number

  constructor(seed: number) {
    this.#state = seed >>> 0
  }

  /** A whole number from 0 up to the limit, which is never reached. */
  below(limit: number): number {
    this.#state = (this.#state + 0x6d2b79f5) >>> 0
    let mixed = Math.imul(this.#state ^ (this.#state >>> 15), this.#state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return Math.floor((((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32) * limit)
  }

  between(least: number, most: number): number {
    return least + this.below(most - least + 1)
  }

  chance(percent: number): boolean {
    return this.below(100) < percent
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[this.below(items.length)] as Item // the lists of this folder are never empty
  }

  /** Gives the items in a mixed order, and again from the start when all are out. */
  dealer<Item>(items: readonly Item[]): () => Item {
    const deck = [...items]
    let next = 0
    return () => {
      const place = next++ % deck.length
      const from = place + this.below(deck.length - place)
      const item = deck[from] as Item // `from` lies within the deck
      deck[from] = deck[place] as Item
      deck[place] = item
      return item
    }
  }
}
