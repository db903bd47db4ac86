import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { AddressView } from '#shared/views/values.ts'

/**
 * How far a draft has got on its way out. The background process tells nobody what becomes of a send: while it holds the
 * draft ("poll"), the composer asks again and again. "failed" is back in editing with a reason, "unknown" may have been
 * delivered.
 */
export type SendStatusStep = 'poll' | 'sent' | 'failed' | 'unknown' | 'idle'

export function sendStatusStep({ state, lastError }: Pick<ComposeDraftView, 'state' | 'lastError'>): SendStatusStep {
  switch (state) {
    case 'queued':
    case 'sending':
      return 'poll'
    case 'sent':
      return 'sent'
    case 'send_unknown':
      return 'unknown'
    case 'editing':
      return lastError ? 'failed' : 'idle'
    case 'discarded':
      return 'idle'
  }
}

/** Why a draft is still here though it was to be sent, or ''. Of one in doubt nobody can say that it wasn't. */
export function unsentReason({ state, lastError }: Pick<ComposeDraftView, 'state' | 'lastError'>): string {
  if (!lastError) return ''
  return state === 'send_unknown' ? lastError : `Not sent — ${lastError}`
}

export interface PollUpdate {
  /** There is nothing more to ask for. */
  readonly stop: boolean
  /** Whoever lists drafts has to read them again. Of a sent one they are told anyway. */
  readonly changed: boolean
}

/** `next` is the draft as it was just read, or null when it is gone. */
export function pollUpdate(next: Pick<ComposeDraftView, 'state' | 'lastError'> | null): PollUpdate {
  const step = next && sendStatusStep(next)
  return { stop: step !== 'poll', changed: step !== null && step !== 'poll' && step !== 'sent' }
}

type SentDraft = Pick<ComposeDraftView, 'to' | 'cc' | 'bcc' | 'sentAt' | 'updatedAt'>

/** "Sent 9:42 AM to Ana Keller and 2 others", in the window's own language and time zone unless others are given. */
export function sentLine(draft: SentDraft, locale?: string, timeZone?: string): string {
  const { to, cc, bcc, sentAt, updatedAt } = draft
  const time = new Date(sentAt ?? updatedAt)
  const clock = { hour: 'numeric', minute: '2-digit', timeZone } as const
  const head = Number.isNaN(time.getTime()) ? 'Sent' : `Sent ${time.toLocaleTimeString(locale, clock)}`

  const [first, ...others] = dedupeRecipients([...to, ...cc, ...bcc])
  if (!first) return head
  const line = `${head} to ${first.name || first.address}`
  if (others.length === 0) return line
  return `${line} and ${others.length} ${others.length === 1 ? 'other' : 'others'}`
}

/** Whoever is named twice, such as in To and in Cc, is one. */
function dedupeRecipients(recipients: readonly AddressView[]): AddressView[] {
  const byKey = new Map<string, AddressView>()
  for (const recipient of recipients) {
    const key = (recipient.address || recipient.name || '').toLowerCase()
    if (key !== '' && !byKey.has(key)) byKey.set(key, recipient)
  }
  return [...byKey.values()]
}
