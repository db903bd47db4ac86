import { mapBounded } from '@tolvane/core/bounded.ts'
import type {
  ConversationActionResult,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import type { GraphFolder, GraphMessage } from './graph-records.ts'
import { messagePath, odataString, wholeList } from './graph-requests.ts'

const CONVERSATION_SELECT = 'id,conversationId,internetMessageId,parentFolderId,isRead,from'

export async function fetchConversation(
  client: GraphClient,
  before: ProviderConversationSnapshot,
): Promise<ProviderConversationSnapshot> {
  const query = new URLSearchParams({
    $top: '200',
    $select: CONVERSATION_SELECT,
    $filter: `conversationId eq ${odataString(before.remoteThreadId)}`,
  })
  const found = await wholeList<GraphMessage>(client, `/me/messages?${query}`)
  const byRemoteId = new Map(before.messages.map((message) => [message.remoteId, message]))
  const byInternetId = new Map(before.messages.map((message) => [message.internetMessageId, message]))
  const messages = found.map((message): ProviderMessageState => {
    const internetMessageId = message.internetMessageId ?? null
    const known = byRemoteId.get(message.id)
    const local = known ?? (internetMessageId === null ? undefined : byInternetId.get(internetMessageId))
    return {
      messageId: local?.messageId ?? message.id,
      remoteId: message.id,
      isRead: message.isRead === true,
      isFromMe: known?.isFromMe ?? false,
      locations: message.parentFolderId ? [message.parentFolderId] : [],
      internetMessageId,
    }
  })
  return { ...before, messages }
}

export async function applyConversationAction(
  client: GraphClient,
  before: ProviderConversationSnapshot,
  action: ProviderConversationAction,
): Promise<ConversationActionResult> {
  const { targets, write } = await planned(client, before, action)
  const succeeded: string[] = []
  const failed: { messageId: string; message: string }[] = []
  await mapBounded(targets, 4, async ({ messageId, remoteId }) => {
    try {
      await write(messagePath(remoteId))
      succeeded.push(messageId)
    } catch (error) {
      failed.push({ messageId, message: messageOf(error) })
    }
  })
  return { after: await fetchConversation(client, before), succeeded, failed }
}

interface Plan {
  readonly targets: readonly ProviderMessageState[]
  readonly write: (path: string) => Promise<unknown>
}

async function planned(
  client: GraphClient,
  { messages }: ProviderConversationSnapshot,
  action: ProviderConversationAction,
): Promise<Plan> {
  if (action.kind === 'set-labels') throw new Error('Outlook does not use Gmail labels.')
  if (action.kind === 'set-read') {
    const drafts = await client.get<GraphFolder>('/me/mailFolders/drafts?$select=id')
    return {
      targets: messages.filter((message) => !message.locations.includes(drafts?.id ?? '')),
      write: (path) => client.patchOnce(path, { isRead: action.read }),
    }
  }
  const destinationId =
    action.kind === 'move'
      ? action.destinationRemoteId
      : (await client.get<GraphFolder>('/me/mailFolders/archive?$select=id,displayName'))?.id
  return {
    // What the user sent stays where it is.
    targets: messages.filter((message) => !message.isFromMe && message.locations.includes(action.sourceRemoteId)),
    write: (path) => client.postOnce(`${path}/move`, { destinationId }),
  }
}

export async function restoreConversationState(
  client: GraphClient,
  before: ProviderConversationSnapshot,
  expectedAfter: ProviderConversationSnapshot,
): Promise<ConversationActionResult> {
  const current = await fetchConversation(client, expectedAfter)
  if (graphSnapshotState(current) !== graphSnapshotState(expectedAfter)) {
    throw new Error('This conversation changed in Outlook after the action. Refresh before changing it again.')
  }
  const succeeded: string[] = []
  const failed: { messageId: string; message: string }[] = []
  for (const message of before.messages) {
    // A mail that the user also got a copy of lies in two folders under one id of ours.
    const now =
      current.messages.find(({ remoteId }) => remoteId === message.remoteId) ??
      current.messages.find(({ messageId }) => messageId === message.messageId)
    if (!now) continue
    try {
      await restoreMessage(client, message, now)
      succeeded.push(message.messageId)
    } catch (error) {
      failed.push({ messageId: message.messageId, message: messageOf(error) })
    }
  }
  return { after: await fetchConversation(client, before), succeeded, failed }
}

async function restoreMessage(
  client: GraphClient,
  before: ProviderMessageState,
  now: ProviderMessageState,
): Promise<void> {
  let id = now.remoteId
  const [destinationId] = before.locations
  if (destinationId && destinationId !== now.locations[0]) {
    const moved = await client.postOnce<GraphMessage>(`${messagePath(id)}/move`, { destinationId })
    id = moved?.id ?? id
  }
  if (before.isRead !== now.isRead) await client.patchOnce(messagePath(id), { isRead: before.isRead })
}

/** Equal for two snapshots of the same mail in the same state, in whatever order it came. */
function graphSnapshotState({ messages }: ProviderConversationSnapshot): string {
  const states = messages.map((message) => [message.messageId, message.isRead, message.locations.toSorted()])
  return JSON.stringify(states.map((state) => JSON.stringify(state)).sort())
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
