import type { Db } from '@tolvane/core/db/store.ts'
import type { AskedItem } from '../pass/agent-pass.ts'
import { type RenderedThread, renderThread } from './render-thread.ts'
import { newestThreadMessages, type PromptMessage } from './thread-messages.ts'
import { threadMessageRevision } from './thread-revision.ts'

/** A conversation on its way to the model. */
export interface AskedThread extends AskedItem {
  readonly thread: RenderedThread
  /** Those that the model sees, the oldest first. */
  readonly messages: readonly PromptMessage[]
  /** What the conversation was like before the call. */
  readonly revision: string
}

/** Null: the thread has no message any more. */
export function askedThread(db: Db, id: string, { newest }: { readonly newest?: number } = {}): AskedThread | null {
  const messages = newestThreadMessages(db, id, newest)
  if (messages.length === 0) return null
  const thread = renderThread(messages)
  const { text, searchText } = thread
  return { id, threadId: id, searchText, chars: text.length, thread, messages, revision: threadMessageRevision(db, id) }
}
