import { Refusal } from '../loopback-service.ts'

/**
 * What requests cost a user. Only the costs of lists, of a mail, of a conversation and of a send are published for sure;
 * the others are taken from the older price list, times four as the reads were.
 */
const COSTS: Readonly<Record<string, number>> = {
  'messages.get': 20,
  'messages.attachments.get': 20,
  'messages.modify': 20,
  'messages.batchModify': 50,
  'threads.get': 40,
  'drafts.get': 20,
  'drafts.create': 40,
  'drafts.update': 60,
  'drafts.send': 100,
}
const LIST_COST = 5

/** The ways in which Gmail turns a user away who has asked for too much. Nobody knows which comes when. */
const REFUSALS = [
  { status: 403, code: 'rateLimitExceeded', minutes: 15 },
  { status: 429, code: 'userRateLimitExceeded', minutes: null },
  { status: 429, code: 'rateLimitExceeded', minutes: 15 },
  { status: 403, code: 'userRateLimitExceeded', minutes: null },
] as const

/** Counts what one user asks for, and refuses what is too much. */
export class UserUnits {
  readonly #spent: { readonly at: number; readonly cost: number }[] = []
  #closedUntil = 0
  #refusals = 0

  charge(operation: string, unitsAMinute: number, now: number): void {
    if (now < this.#closedUntil) throw refusal(403, 'rateLimitExceeded', this.#closedUntil)
    while (this.#spent[0] && this.#spent[0].at <= now - 60_000) this.#spent.shift()
    const cost = COSTS[operation] ?? LIST_COST
    if (this.#spent.reduce((sum, request) => sum + request.cost, cost) <= unitsAMinute) {
      this.#spent.push({ at: now, cost })
      return
    }
    const { status, code, minutes } = REFUSALS[this.#refusals++ % REFUSALS.length] ?? REFUSALS[0]
    if (minutes !== null) this.#closedUntil = now + minutes * 60_000
    throw refusal(status, code, minutes && this.#closedUntil)
  }

  /** How often the user was turned away, not counting the tries before the time that was named. */
  get refusals(): number {
    return this.#refusals
  }
}

/** The time to come back stands in the message alone. */
function refusal(status: number, code: string, until: number | null): Refusal {
  const hint = until === null ? '' : `  Retry after ${new Date(until).toISOString()}`
  return new Refusal(status, code, `User-rate limit exceeded.${hint}`)
}
