import { mapBounded } from '@tolvane/core/bounded.ts'
import { changesToUndo, listedAfterWrites, type MessageChange } from '@tolvane/core/conversation-changes.ts'
import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type {
  ConversationActionResult,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import type { GraphFolder, GraphMessage } from './graph-records.ts'
import { folderPath, ifThere, messagePath, odataString, wholeList } from './graph-requests.ts'

const CONVERSATION_SELECT = 'id,conversationId,internetMessageId,parentFolderId,isRead,from,receivedDateTime'

export async function fetchConversation(
  client: GraphClient,
  before: ProviderConversationSnapshot,
): Promise<ProviderConversationSnapshot> {
  // Some calendar mail belongs to no conversation, and is known as one under its own id.
  const isAlone = before.messages.some(({ remoteId }) => remoteId === before.remoteThreadId)
  const found = isAlone
    ? await messagesById(client, [before.remoteThreadId])
    : await messagesOfConversation(client, before.remoteThreadId)
  return standing(before, found)
}

function messagesOfConversation(client: GraphClient, conversationId: string): Promise<GraphMessage[]> {
  const query = new URLSearchParams({
    $top: '200',
    $select: CONVERSATION_SELECT,
    $filter: `conversationId eq ${odataString(conversationId)}`,
  })
  return wholeList(client, `/me/messages?${query}`)
}

/** Without those that are gone. */
async function messagesById(client: GraphClient, ids: readonly string[]): Promise<GraphMessage[]> {
  const found = await mapBounded(ids, 4, (id) =>
    ifThere(client.get<GraphMessage>(`${messagePath(id)}?$select=${CONVERSATION_SELECT}`)),
  )
  return found.flatMap((message) => message ?? [])
}

/** The conversation with what was found of it, under our ids where we know them. */
function standing(before: ProviderConversationSnapshot, found: readonly GraphMessage[]): ProviderConversationSnapshot {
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
      receivedAt: message.receivedDateTime ?? undefined,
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
  const attempts = await mapBounded(targets, 4, (message) => attempt(message, [write]))
  return resultOf(client, before, attempts)
}

/** Gives the message as it stands since. */
type Write = (message: ProviderMessageState) => Promise<ProviderMessageState>

interface Plan {
  readonly targets: readonly ProviderMessageState[]
  readonly write: Write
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
      write: marking(client, action.read),
    }
  }
  const destinationId = action.kind === 'move' ? action.destinationRemoteId : await archiveId(client)
  return {
    // What else belongs to the conversation, such as the user's own answers, stays where it is.
    targets: messages.filter(({ locations }) => locations.includes(action.sourceRemoteId)),
    write: moving(client, destinationId),
  }
}

function marking(client: GraphClient, isRead: boolean): Write {
  return async (message) => {
    const answer = await client.patchOnce<GraphMessage>(messagePath(message.remoteId), { isRead })
    return answered({ ...message, isRead }, answer)
  }
}

function moving(client: GraphClient, destinationId: string): Write {
  return async (message) => {
    const answer = await client.postOnce<GraphMessage>(`${messagePath(message.remoteId)}/move`, { destinationId })
    return answered({ ...message, locations: [destinationId] }, answer)
  }
}

function answered(message: ProviderMessageState, answer?: GraphMessage): ProviderMessageState {
  return {
    ...message,
    remoteId: answer?.id ?? message.remoteId,
    isRead: answer?.isRead ?? message.isRead,
    locations: answer?.parentFolderId ? [answer.parentFolderId] : message.locations,
  }
}

/** Outlook may make that folder only when somebody first archives there. */
async function archiveId(client: GraphClient): Promise<string> {
  const archive = await ifThere(client.get<GraphFolder>(`${folderPath('archive')}?$select=id`))
  if (archive) return archive.id
  const advice = 'This mailbox has no Archive folder yet. Archive one message in Outlook itself, then try again.'
  throw Object.assign(new Error(advice), { status: 404 }) // so nothing can have been moved
}

export async function restoreConversationState(
  client: GraphClient,
  before: ProviderConversationSnapshot,
  expectedAfter: ProviderConversationSnapshot,
): Promise<ConversationActionResult> {
  const now = await fetchConversation(client, expectedAfter)
  const changes =
    changesToUndo(before, expectedAfter, now) ?? changesToUndo(before, expectedAfter, await readSingly(client, now))
  if (!changes) {
    throw new Error('This conversation changed in Outlook after the action. Refresh before changing it again.')
  }
  const attempts: Attempt[] = []
  for (const change of changes) attempts.push(await attempt(change.after, turningBack(client, change)))
  return resultOf(client, expectedAfter, attempts)
}

/** The list may have caught up with some of the messages only, since each was written by itself. */
async function readSingly(
  client: GraphClient,
  conversation: ProviderConversationSnapshot,
): Promise<ProviderConversationSnapshot> {
  const ids = conversation.messages.map(({ remoteId }) => remoteId)
  return standing(conversation, await messagesById(client, ids))
}

function turningBack(client: GraphClient, { before, after }: MessageChange): Write[] {
  const writes: Write[] = []
  const [destinationId] = before.locations
  if (destinationId && destinationId !== after.locations[0]) writes.push(moving(client, destinationId))
  if (before.isRead !== after.isRead) writes.push(marking(client, before.isRead))
  return writes
}

interface Attempt {
  readonly message: ProviderMessageState
  /** The same after the last write that went through. */
  readonly now: ProviderMessageState
  /** Null: Outlook said that it was done. */
  readonly failure: { readonly error: unknown } | null
}

async function attempt(message: ProviderMessageState, writes: readonly Write[]): Promise<Attempt> {
  let now = message
  try {
    for (const write of writes) now = await write(now)
    return { message, now, failure: null }
  } catch (error) {
    return { message, now, failure: { error } }
  }
}

/** What Outlook has answered to a write holds, for its list of the conversation can be some seconds behind. */
async function resultOf(
  client: GraphClient,
  known: ProviderConversationSnapshot,
  attempts: readonly Attempt[],
): Promise<ConversationActionResult> {
  const { succeeded, failed } = outcome(attempts)
  const written = new Map(attempts.flatMap(({ message, now }) => (now === message ? [] : [[message.remoteId, now]])))
  const { messages } = await listedAfterWrites(known, failed, (before) => fetchConversation(client, before))
  const after = { ...known, messages: messages.map((message) => written.get(message.remoteId) ?? message) }
  return { after, succeeded, failed }
}

/** Fails when nothing is known to be done and an answer got lost: then nobody can say that the change failed. */
function outcome(attempts: readonly Attempt[]): Pick<ConversationActionResult, 'succeeded' | 'failed'> {
  const succeeded = attempts.filter(({ failure }) => failure === null).map(({ message }) => message.messageId)
  const failed = attempts.flatMap(({ message, failure }) =>
    failure ? { messageId: message.messageId, ...failure } : [],
  )
  const lost = failed.find(({ error }) => isUnanswered(error))
  if (succeeded.length === 0 && lost) throw lost.error
  return { succeeded, failed }
}
