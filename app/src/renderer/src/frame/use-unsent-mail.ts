import { useEffect, useState } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { isDraftOpen } from '../compose/draft/open-draft.ts'
import { unsentReason } from '../compose/rules/send-status.ts'
import { usePolling } from '../hooks/use-polling.ts'
import { useReading } from '../hooks/use-reading.ts'
import { useWindowReturn } from '../hooks/use-window-return.ts'
import { keepText, keptText } from '../window/kept-text.ts'
import type { ViewId } from '../window/view-ids.ts'
import { sendWindowEvent, useWindowEvent } from '../window/window-events.ts'

/** What was sent a moment ago is among these. */
const LATEST = 20
const LEAVING_MS = 2000
/** When the latest draft was changed that any window has looked at. */
const SEEN_KEY = 'tolvane.outbox-seen'

interface Outbox {
  /** The ids of what is on its way. */
  readonly leaving: ReadonlySet<string>
  /** What has come back, the latest first. */
  readonly unsent: readonly ComposeDraftView[]
}

/**
 * Whoever has pressed Send goes on to the next mail, and closes the composer that would say what has become of this one.
 * Gives the sentence for mail that didn't get out, until the user looks at the drafts, or ''.
 */
export function useUnsentMail(view: ViewId): string {
  const [{ leaving, unsent }, setOutbox] = useState<Outbox>({ leaving: new Set(), unsent: [] })
  const { refresh } = useReading({
    subject: 'outbox',
    read: () => window.tolvane.composeDrafts(LATEST),
    onRead(drafts) {
      const seenUntil = keptText(SEEN_KEY)
      setOutbox((last) => outboxAfter(last, drafts, seenUntil))
      keepText(SEEN_KEY, drafts[0]?.updatedAt ?? '')
    },
    onFailure: () => {}, // the next turn may go better
  })
  useWindowEvent('tolvane:refresh', refresh)
  useWindowReturn(refresh)
  usePolling(leaving.size > 0 ? LEAVING_MS : null, refresh)
  useEffect(() => {
    if (leaving.size > 0) return () => sendWindowEvent('tolvane:refresh') // what has left is no draft any more
  }, [leaving.size])
  if (view === 'drafts' && unsent.length > 0) setOutbox({ leaving, unsent: [] })

  const [last, ...others] = unsent
  if (!last) return ''
  const more = others.length > 0 ? ` and ${others.length} more` : ''
  return `“${last.subject || '(no subject)'}”${more}: ${unsentReason(last)}`
}

/**
 * A draft that is open here says by itself what went wrong. What changed since `seenUntil` may have come back while there was no
 * window.
 */
function outboxAfter(
  { leaving, unsent }: Outbox,
  drafts: readonly ComposeDraftView[],
  seenUntil: string | null,
): Outbox {
  const isLeaving = ({ state }: ComposeDraftView) => state === 'queued' || state === 'sending'
  const wasSent = ({ id, updatedAt }: ComposeDraftView) =>
    leaving.has(id) || unsent.some((draft) => draft.id === id) || (seenUntil !== null && updatedAt > seenUntil)
  return {
    leaving: new Set(drafts.filter(isLeaving).map(({ id }) => id)),
    unsent: drafts.filter((draft) => wasSent(draft) && unsentReason(draft) !== '' && !isDraftOpen(draft.id)),
  }
}
