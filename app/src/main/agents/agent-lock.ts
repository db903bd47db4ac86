/** One piece of work at a time for each agent. Nobody queues: a second caller is told at once that the agent is busy. */
export class AgentLock<Agent> {
  readonly #held = new Set<Agent>()

  held(agent: Agent): boolean {
    return this.#held.has(agent)
  }

  /** Claims the agent before anything is awaited, so that of two calls in the same turn only one gets it. */
  async run<Result>(agent: Agent, busy: () => Result, work: () => Promise<Result>): Promise<Result> {
    if (this.#held.has(agent)) return busy()
    this.#held.add(agent)
    try {
      return await work()
    } finally {
      this.#held.delete(agent)
    }
  }
}
