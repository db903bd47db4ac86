/** Runs writes one after the other, in the order in which they were asked for and however each ends. */
export class WriteChain {
  #last: Promise<unknown> = Promise.resolve()
  #unfinished = 0

  get isBusy(): boolean {
    return this.#unfinished > 0
  }

  run<Result>(write: () => Promise<Result>): Promise<Result> {
    const result = this.settled().then(write)
    const end = () => {
      this.#unfinished--
    }
    this.#unfinished++
    this.#last = result.then(end, end)
    return result
  }

  /** Ends when all that was asked for so far has run. Never fails. */
  async settled(): Promise<void> {
    await this.#last
  }
}
