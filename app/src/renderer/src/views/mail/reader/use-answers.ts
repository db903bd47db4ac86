import { type RefObject, useEffect, useEffectEvent, useState } from 'react'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { singleFlight } from '../../../hooks/single-flight.ts'
import { useLatest } from '../../../hooks/use-latest.ts'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import { answeredMessage } from '../../../thread/shown-messages.ts'
import { draftAnswer } from '../../../thread-dock/own-window.ts'
import { type ReplyMode, registerActiveThread } from '../../../window/commands/active-thread.ts'
import { changeFailed } from '../state/change-transitions.ts'
import { draftClosed } from '../state/draft-transitions.ts'
import type { Update } from '../state/list-transitions.ts'

export interface Answers {
  /** The draft that the dock opens; undefined until the user has asked for one. */
  readonly asked: { readonly draftId: string; readonly key: number } | undefined
  readonly begin: (mode: ReplyMode) => void
}

/** Answers the open conversation, for the toolbar and for the application's menu. */
export function useAnswers(
  { threadId, latestMessageId }: ConversationView,
  update: Update,
  scroller: RefObject<HTMLElement | null>,
  onChanged: () => void,
): Answers {
  const [asked, setAsked] = useState<Answers['asked'] & { readonly threadId: string }>()
  if (asked && asked.threadId !== threadId) setAsked(undefined) // it doesn't open again when the user comes back
  const [beginOnce] = useState(() => singleFlight())
  const latest = useLatest(threadId)

  const begin = (mode: ReplyMode) => {
    beginOnce(async () => {
      update(changeFailed(undefined))
      try {
        const request = { mode, threadId, sourceMessageId: answeredMessage(scroller.current, mode, latestMessageId) }
        const draftId = await draftAnswer(request, () => latest.current === threadId)
        if (draftId !== null) {
          update(draftClosed(draftId)) // one draft, one composer
          setAsked({ draftId, key: Date.now(), threadId })
        }
        onChanged()
      } catch (error) {
        update(changeFailed({ sentence: ipcErrorMessage(error) }))
      }
    })
  }

  const answer = useEffectEvent(begin)
  // Once, also when the user goes on to another conversation: a window that opened over this one stays the newest.
  useEffect(() => registerActiveThread({ reply: (mode) => answer(mode) }), [])
  return { asked: asked?.threadId === threadId ? asked : undefined, begin }
}
