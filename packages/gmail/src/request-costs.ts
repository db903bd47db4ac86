import type { Clock } from '@tolvane/core/clock.ts'
import { RequestGate } from '@tolvane/core/request-gate.ts'

/** Gmail allows 6,000 in any minute, counted by its own clock. */
const UNITS_A_MINUTE = 5400
/** Enough to archive two conversations while a sync reads. It can come on top of a minute's units. */
const UNITS_IN_ADVANCE = 300

/**
 * What requests cost. Gmail names the price of lists, of a mail, of a conversation and of a send; the others are guessed
 * on the dear side, since to be refused costs more time.
 */
const COSTS: readonly (readonly [request: RegExp, units: number])[] = [
  [/^POST \/drafts\/send/, 100],
  [/^(POST|PUT) \/drafts/, 60],
  [/^POST \/messages\/batchModify/, 50],
  [/^GET \/threads\//, 40],
  [/^\w+ \/(messages|drafts)\//, 20],
]
const LIST_UNITS = 5

export function costOf(method: string, path: string): number {
  return COSTS.find(([request]) => request.test(`${method} ${path}`))?.[1] ?? LIST_UNITS
}

/** For all requests to one mailbox. */
export function gmailGate(clock?: Clock): RequestGate {
  return new RequestGate({ atOnce: 4, unitsAMinute: UNITS_A_MINUTE, unitsInAdvance: UNITS_IN_ADVANCE, clock })
}
