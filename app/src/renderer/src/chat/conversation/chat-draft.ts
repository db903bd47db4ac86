import { useSyncExternalStore } from 'react'
import type { ChatTurnView } from '#shared/views/chat.ts'
import type { Mentionable } from './mentions.ts'

/** What stands in a question box. */
export interface ChatDraft {
  readonly body: string
  /** The threads that it brings in, in the order in which they were added. */
  readonly refs: readonly Mentionable[]
}

export const EMPTY_DRAFT: ChatDraft = { body: '', refs: [] }

/** By conversation, for as long as the window lives. What is half written is never stored. */
const drafts = new Map<string, ChatDraft>()
const listeners = new Set<() => void>()

export function readChatDraft(key: string, initialQuestion = ''): ChatDraft {
  return drafts.get(key) ?? (initialQuestion === '' ? EMPTY_DRAFT : { body: initialQuestion, refs: [] })
}

export function saveChatDraft(key: string, draft: ChatDraft): void {
  if (draft.body === '' && draft.refs.length === 0) drafts.delete(key)
  else drafts.set(key, draft)
  for (const listener of listeners) listener()
}

/** What the box shows once a question has come back refused. It never takes the place of newer work, nor joins it. */
export function recoverChatDraft(current: ChatDraft, refused: ChatDraft): ChatDraft {
  return isBlank(current) ? { body: refused.body, refs: refused.refs } : current
}

export function isBlank({ body, refs }: ChatDraft): boolean {
  return body.trim() === '' && refs.length === 0
}

/** The same words about the same threads. */
export function isSameQuestion(one: ChatDraft, other: ChatDraft | undefined): boolean {
  const threadIds = ({ refs }: ChatDraft) => refs.map(({ threadId }) => threadId).join()
  return other !== undefined && one.body === other.body && threadIds(one) === threadIds(other)
}

/** What a turn asks, if it is a question. */
export function questionOf(turn: ChatTurnView | undefined): ChatDraft | undefined {
  return turn?.role === 'user' ? { body: turn.body, refs: turn.referenceThreads } : undefined
}

/** Follows every change, whoever makes it. */
export function useChatDraft(key: string): ChatDraft {
  return useSyncExternalStore(subscribe, () => readChatDraft(key))
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
