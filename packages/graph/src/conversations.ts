import { mapBounded } from '@tolvane/core/bounded.ts'
import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type {
  ConversationActionResult,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import type { GraphFolder, GraphMessage } from './graph-records.ts'
import { folderPath, messagePath, odataString, wholeList } from './graph-requests.ts'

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
  const attempts = await mapBounded(targets, 4, ({ messageId, remoteId }) =>
    attempt(messageId, () => write(messagePath(remoteId))),
  )
  return { ...outcome(attempts), after: await fetchConversation(client, before) }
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
    const drafts = await client.get<GraphFolder>(`${folderPath('drafts')}?$select=id`)
    return {
      targets: messages.filter((message) => !message.locations.includes(drafts?.id ?? '')),
      write: (path) => client.patchOnce(path, { isRead: action.read }),
    }
  }
  const destinationId =
    action.kind === 'move'
      ? action.destinationRemoteId
      : ((await client.get<GraphFolder>(`${folderPath('archive')}?$select=id`))?.id ?? '')
  return {
    // What else belongs to the conversation, such as the user's own answers, stays where it is.
    targets: messages.filter(({ locations }) => locations.includes(action.sourceRemoteId)),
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
  const attempts: Attempt[] = []
  for (const message of before.messages) {
    const now = sameMessage(current, message)
    if (now) attempts.push(await attempt(message.messageId, () => restoreMessage(client, message, now)))
  }
  return { ...outcome(attempts), after: await fetchConversation(client, before) }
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

/** A mail that the user also got a copy of lies in two folders under one id of ours. */
function sameMessage(
  { messages }: ProviderConversationSnapshot,
  { remoteId, messageId }: ProviderMessageState,
): ProviderMessageState | undefined {
  return (
    messages.find((message) => message.remoteId === remoteId) ??
    messages.find((message) => message.messageId === messageId)
  )
}

interface Attempt {
  readonly messageId: string
  /** Null: Outlook said that it was done. */
  readonly failure: { readonly error: unknown } | null
}

async function attempt(messageId: string, write: () => Promise<unknown>): Promise<Attempt> {
  try {
    await write()
    return { messageId, failure: null }
  } catch (error) {
    return { messageId, failure: { error } }
  }
}

/** Fails when nothing is known to be done and an answer got lost: then nobody can say that the change failed. */
function outcome(attempts: readonly Attempt[]): Pick<ConversationActionResult, 'succeeded' | 'failed'> {
  const succeeded = attempts.filter(({ failure }) => failure === null).map(({ messageId }) => messageId)
  const failed = attempts.flatMap(({ messageId, failure }) => (failure ? { messageId, ...failure } : []))
  const lost = failed.find(({ error }) => isUnanswered(error))
  if (succeeded.length === 0 && lost) throw lost.error
  return { succeeded, failed }
}

/** Equal for two snapshots of the same mail in the same state, in whatever order it came. */
function graphSnapshotState({ messages }: ProviderConversationSnapshot): string {
  const states = messages.map((message) => [message.messageId, message.isRead, message.locations.toSorted()])
  return JSON.stringify(states.map((state) => JSON.stringify(state)).sort())
}
