import { useEffectEvent, useLayoutEffect, useSyncExternalStore } from 'react'
import type { ChatTurnView } from '#shared/views/chat.ts'
import { usePolling } from '../../hooks/use-polling.ts'
import { type ChatScope, conversationKey } from './chat-scope.ts'
import { Conversation, type ConversationState, type Opening } from './conversation.ts'

/** Longer than any model may take. */
const ANSWER_LIMIT_MS = 10 * 60_000
const LOOK_EVERY_MS = 2000

const conversations = new Map<string, Conversation>()

/** For a panel, which shows this conversation as long as it lives. */
export function useConversation(scope: ChatScope, opening: Opening): readonly [Conversation, ConversationState] {
  const conversation = conversationOn(scope)
  const state = useSyncExternalStore(conversation.subscribe, () => conversation.state)
  const open = useEffectEvent(() => conversation.open(opening))
  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation is opened anew
  useLayoutEffect(() => open(), [conversation])
  usePolling(isAnsweredUnasked(state) ? LOOK_EVERY_MS : null, conversation.refresh)
  return [conversation, state]
}

function conversationOn(scope: ChatScope): Conversation {
  const key = conversationKey(scope)
  const conversation = conversations.get(key) ?? new Conversation(scope)
  conversations.set(key, conversation)
  return conversation
}

/** A window that has closed may have asked what is being answered now. Nobody tells this one when the answer is there. */
function isAnsweredUnasked({ turns, history, asking }: ConversationState): boolean {
  const newest = turns.at(-1)
  return history === 'read' && !asking && newest?.role === 'user' && isRecent(newest)
}

function isRecent({ createdAt }: ChatTurnView): boolean {
  return Date.now() - Date.parse(createdAt) < ANSWER_LIMIT_MS
}
