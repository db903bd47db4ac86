import { changesToUndo, listedAfterWrites, type MessageChange } from '@tolvane/core/conversation-changes.ts'
import type {
  ConversationActionResult,
  ProviderConversationAction,
  ProviderConversationSnapshot,
  ProviderMessageState,
} from '@tolvane/core/mail-source.ts'
import { type GmailClient, messagePath } from './gmail-client.ts'
import type { GmailThread } from './gmail-records.ts'
import { locationsOf, UNREAD } from './labels.ts'

/** Gmail refuses to take these off a message. */
const LASTING_LABELS = ['SENT', 'DRAFT']
/** An undo leaves these as they are. */
const IRREVERSIBLE_LABELS = [...LASTING_LABELS, 'SPAM', 'TRASH']

interface LabelChange {
  readonly addLabelIds: readonly string[]
  readonly removeLabelIds: readonly string[]
}

export async function fetchConversation(
  client: GmailClient,
  before: ProviderConversationSnapshot,
): Promise<ProviderConversationSnapshot> {
  const thread = await threadIfThere(client, before.remoteThreadId)
  const localIds = new Map(before.messages.map(({ remoteId, messageId }) => [remoteId, messageId]))
  const messages = (thread?.messages ?? []).map(
    ({ id, labelIds = [], internalDate }): ProviderMessageState => ({
      messageId: localIds.get(id) ?? id,
      remoteId: id,
      isRead: !labelIds.includes(UNREAD),
      isFromMe: labelIds.includes('SENT'),
      locations: locationsOf(labelIds),
      internetMessageId: null,
      receivedAt: internalDate && new Date(Number(internalDate)).toISOString(),
    }),
  )
  return { ...before, messages }
}

/** With no more than its messages' labels. A thread ends with its last message. */
export function threadIfThere(client: GmailClient, id: string): Promise<GmailThread | undefined> {
  return client.getIfThere(`/threads/${encodeURIComponent(id)}`, { format: 'minimal' })
}

export async function applyConversationAction(
  client: GmailClient,
  before: ProviderConversationSnapshot,
  action: ProviderConversationAction,
): Promise<ConversationActionResult> {
  const targets = before.messages.filter(takesLabels)
  if (targets.length === 0) return { after: before, succeeded: [], failed: [] }
  const change = labelChange(action)
  await client.post('/messages/batchModify', { ids: targets.map(({ remoteId }) => remoteId), ...change })
  const written = new Map(targets.map(({ remoteId }) => [remoteId, change]))
  return resultOf(client, before, { written, succeeded: targets.map(({ messageId }) => messageId), failed: [] })
}

function labelChange(action: ProviderConversationAction): LabelChange {
  switch (action.kind) {
    case 'set-read':
      return action.read ? { addLabelIds: [], removeLabelIds: [UNREAD] } : { addLabelIds: [UNREAD], removeLabelIds: [] }
    case 'archive':
      return { addLabelIds: [], removeLabelIds: ['INBOX'] }
    case 'move':
      return {
        addLabelIds: [action.destinationRemoteId],
        removeLabelIds: LASTING_LABELS.includes(action.sourceRemoteId) ? [] : [action.sourceRemoteId],
      }
    case 'set-labels':
      return { addLabelIds: action.add, removeLabelIds: action.remove }
  }
}

export async function restoreConversationState(
  client: GmailClient,
  before: ProviderConversationSnapshot,
  expectedAfter: ProviderConversationSnapshot,
): Promise<ConversationActionResult> {
  const covered = { ...before, messages: before.messages.filter(takesLabels) }
  const changes = changesToUndo(covered, expectedAfter, await fetchConversation(client, expectedAfter))
  if (!changes) {
    throw new Error('This conversation changed in Gmail after the action. Refresh before changing it again.')
  }
  const written = new Map<string, LabelChange>()
  const succeeded: string[] = []
  const failed: { messageId: string; error: unknown }[] = []
  for (const message of changes) {
    const { remoteId, messageId } = message.after
    const change = turnedBack(message)
    try {
      if (change.addLabelIds.length + change.removeLabelIds.length > 0) {
        await client.post(`${messagePath(remoteId)}/modify`, change)
        written.set(remoteId, change)
      }
      succeeded.push(messageId)
    } catch (error) {
      failed.push({ messageId, error })
    }
  }
  return resultOf(client, expectedAfter, { written, succeeded, failed })
}

function turnedBack({ before, after }: MessageChange): LabelChange {
  const [labelsBefore, labelsAfter] = [labelsOf(before), labelsOf(after)]
  return {
    addLabelIds: labelsBefore.filter((label) => !labelsAfter.includes(label) && reversibleLabel(label)),
    removeLabelIds: labelsAfter.filter((label) => !labelsBefore.includes(label) && reversibleLabel(label)),
  }
}

interface Writes extends Omit<ConversationActionResult, 'after'> {
  /** What was done, by Gmail's ids of the messages. */
  readonly written: ReadonlyMap<string, LabelChange>
}

/** What Gmail has said to be done is done, though the conversation that it shows can be some seconds behind. */
async function resultOf(
  client: GmailClient,
  known: ProviderConversationSnapshot,
  { written, succeeded, failed }: Writes,
): Promise<ConversationActionResult> {
  const { messages } = await listedAfterWrites(known, failed, (before) => fetchConversation(client, before))
  const after = { ...known, messages: messages.map((message) => relabelled(message, written.get(message.remoteId))) }
  return { after, succeeded, failed }
}

function relabelled(message: ProviderMessageState, change?: LabelChange): ProviderMessageState {
  if (!change) return message
  const labels = new Set([...labelsOf(message), ...change.addLabelIds]).difference(new Set(change.removeLabelIds))
  return { ...message, isRead: !labels.has(UNREAD), locations: locationsOf([...labels]) }
}

/** Gmail refuses any change of a draft's labels. */
const takesLabels = ({ locations }: ProviderMessageState) => !locations.includes('DRAFT')

const labelsOf = ({ isRead, locations }: ProviderMessageState) => (isRead ? locations : [...locations, UNREAD])

const reversibleLabel = (label: string) => !IRREVERSIBLE_LABELS.includes(label)
