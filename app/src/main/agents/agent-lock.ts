import { setImmediate } from 'node:timers/promises'

/** One piece of work at a time for each agent. Nobody queues: a second caller is told at once that the agent is busy. */
export class AgentLock<Agent> {
  readonly #held = new Set<Agent>()
  #release = Promise.withResolvers<void>()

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
      this.#release.resolve()
      this.#release = Promise.withResolvers()
    }
  }

  /** Waits until nobody has the agent. Between two passes of a drain it is free only for a moment, which doesn't count. */
  async free(agent: Agent): Promise<void> {
    while (this.#held.has(agent)) {
      await this.#release.promise
      await setImmediate()
    }
  }
}
