import { useEffectEvent, useLayoutEffect, useSyncExternalStore } from 'react'
import { usePolling } from '../../hooks/use-polling.ts'
import { type ChatScope, conversationKey } from './chat-scope.ts'
import { Conversation, type ConversationState, type Opening } from './conversation.ts'

const LOOK_EVERY_MS = 2000

const conversations = new Map<string, Conversation>()

/** For a panel, which shows this conversation as long as it lives. */
export function useConversation(scope: ChatScope, opening: Opening): readonly [Conversation, ConversationState] {
  const conversation = conversationOn(scope)
  const state = useSyncExternalStore(conversation.subscribe, () => conversation.state)
  const open = useEffectEvent(() => conversation.open(opening))
  // biome-ignore lint/correctness/useExhaustiveDependencies: another conversation is opened anew
  useLayoutEffect(() => open(), [conversation])
  usePolling(state.isInherited ? LOOK_EVERY_MS : null, conversation.refresh)
  return [conversation, state]
}

function conversationOn(scope: ChatScope): Conversation {
  const key = conversationKey(scope)
  const conversation = conversations.get(key) ?? new Conversation(scope)
  conversations.set(key, conversation)
  return conversation
}
