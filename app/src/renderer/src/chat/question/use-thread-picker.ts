import { useState } from 'react'
import { useLoaded } from '../../hooks/use-loaded.ts'
import type { ChatDraft } from '../conversation/chat-draft.ts'
import {
  MAX_CHAT_REFS,
  type Mention,
  type Mentionable,
  mentionAt,
  mentionable,
  worthSearching,
} from '../conversation/mentions.ts'

const HITS = 12 // several may be of one thread

export interface ThreadPicker {
  readonly status: 'idle' | 'loading' | 'ready' | 'error'
  /** What is being typed for it. Null while it is idle. */
  readonly mention: Mention | null
  readonly threads: readonly Mentionable[]
  /** The place of the one that a key takes. */
  readonly highlighted: number
  readonly highlight: (place: number) => void
  /** Until something else is typed. False when it was idle. */
  readonly close: () => boolean
}

/** The threads that match what is being typed after an at sign. */
export function useThreadPicker(draft: ChatDraft, caret: number): ThreadPicker {
  const [closed, setClosed] = useState({ draft: null as ChatDraft | null, caret: 0 })
  const [chosen, setChosen] = useState({ of: null as unknown, place: 0 })
  const isClosed = closed.draft === draft && closed.caret === caret
  const mention = isClosed || draft.refs.length >= MAX_CHAT_REFS ? null : mentionAt(draft.body, caret)
  const query = mention?.query ?? ''
  const found = useLoaded(mention ? 'threads' : null, () => findThreads(query), query)
  const hits = mention && found.message === '' ? found.value : undefined
  const attached = draft.refs.map(({ threadId }) => threadId)
  const threads = hits ? mentionable(hits, attached) : []
  return {
    status: !mention ? 'idle' : found.message ? 'error' : found.isReading ? 'loading' : 'ready',
    mention,
    threads,
    highlighted: chosen.of === hits && chosen.place < threads.length ? chosen.place : 0, // one may be attached by now
    highlight: (place) => setChosen({ of: hits, place }),
    close() {
      setClosed({ draft, caret })
      return mention !== null
    },
  }
}

/** Until there is something to search for, what waits in the Triage queue is the likeliest. */
function findThreads(
  query: string,
): Promise<readonly { readonly threadId: string; readonly subject?: string | null }[]> {
  return worthSearching(query) ? window.tolvane.searchMail(query, HITS) : window.tolvane.triageQueue(undefined, HITS)
}
