/** Lets so many callers in at a time. The others wait in the order in which they came. */
export class Slots {
  #free: number
  readonly #waiting: (() => void)[] = []

  constructor(count: number) {
    this.#free = count
  }

  async use<Result>(work: () => Promise<Result>): Promise<Result> {
    if (this.#free > 0) this.#free--
    else await new Promise<void>((enter) => this.#waiting.push(enter))
    try {
      return await work()
    } finally {
      // Straight to the next in line, so that no newcomer can take the place.
      const next = this.#waiting.shift()
      if (next) next()
      else this.#free++
    }
  }
}
