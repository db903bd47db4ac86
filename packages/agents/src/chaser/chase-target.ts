import { localDay } from '@tolvane/core/days.ts'
import type { ComposeAddress } from '@tolvane/core/repos/compose/compose-addresses.ts'
import { normaliseName, readPerson } from '../thread/person.ts'
import type { RenderedThread } from '../thread/render-thread.ts'
import type { PromptMessage } from '../thread/thread-messages.ts'

/** What a nudge is written against. */
export interface ChaseTarget {
  readonly title: string
  readonly owner: string
  readonly recipient: ComposeAddress
  /** As it is stored: a day, or a time. */
  readonly dueAt: string
  readonly daysLate: number
  /** Absent: its mail is gone. */
  readonly thread?: RenderedThread
}

/**
 * Where a nudge to the owner goes. A name leads to an address only when the conversation has one person of that name;
 * otherwise the user adds it.
 */
export function addressFor(owner: string, messages: readonly PromptMessage[]): ComposeAddress {
  const { name, address } = readPerson(owner)
  if (address) return name ? { name, address } : { address }
  const addresses = new Map<string, string>()
  for (const { from_name, from_address } of messages) {
    const sender = from_address?.trim()
    if (sender && normaliseName(from_name ?? '') === normaliseName(name)) addresses.set(sender.toLowerCase(), sender)
  }
  const [only] = addresses.values()
  return addresses.size === 1 ? { name, address: only } : { name }
}

/** Days on the calendar between the due day and today, and never below 0. */
export function daysLate(dueAt: string, now: Date): number {
  const due = new Date(dueAt)
  if (Number.isNaN(due.getTime())) return 0
  const dueDay = /^\d{4}-\d\d-\d\d$/.test(dueAt) ? dueAt : localDay(due)
  const days = (Date.parse(localDay(now)) - Date.parse(dueDay)) / 86_400_000
  return Math.max(0, days)
}
