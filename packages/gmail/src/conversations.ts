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
    ({ id, labelIds = [] }): ProviderMessageState => ({
      messageId: localIds.get(id) ?? id,
      remoteId: id,
      isRead: !labelIds.includes(UNREAD),
      isFromMe: labelIds.includes('SENT'),
      locations: locationsOf(labelIds),
      internetMessageId: null,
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
  const ids = targets.map(({ remoteId }) => remoteId)
  await client.post('/messages/batchModify', { ids, ...labelChange(action) })
  return {
    after: await fetchConversation(client, before),
    succeeded: targets.map(({ messageId }) => messageId),
    failed: [],
  }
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
  const current = await fetchConversation(client, expectedAfter)
  if (providerState(current) !== providerState(expectedAfter)) {
    throw new Error('This conversation changed in Gmail after the action. Refresh before changing it again.')
  }
  const succeeded: string[] = []
  const failed: { messageId: string; error: unknown }[] = []
  for (const message of before.messages.filter(takesLabels)) {
    const { messageId, remoteId } = message
    const now = current.messages.find((each) => each.remoteId === remoteId)
    if (!now) continue
    try {
      await restoreLabels(client, remoteId, labelsOf(message), labelsOf(now))
      succeeded.push(messageId)
    } catch (error) {
      failed.push({ messageId, error })
    }
  }
  return { after: await fetchConversation(client, before), succeeded, failed }
}

async function restoreLabels(
  client: GmailClient,
  id: string,
  before: readonly string[],
  now: readonly string[],
): Promise<void> {
  const addLabelIds = before.filter((label) => !now.includes(label) && reversibleLabel(label))
  const removeLabelIds = now.filter((label) => !before.includes(label) && reversibleLabel(label))
  if (addLabelIds.length + removeLabelIds.length === 0) return
  await client.post(`${messagePath(id)}/modify`, { addLabelIds, removeLabelIds })
}

/** Gmail refuses any change of a draft's labels. */
const takesLabels = ({ locations }: ProviderMessageState) => !locations.includes('DRAFT')

const labelsOf = ({ isRead, locations }: ProviderMessageState) => (isRead ? locations : [...locations, UNREAD])

const reversibleLabel = (label: string) => !IRREVERSIBLE_LABELS.includes(label)

/** Equal for two snapshots of the same mail in the same state, in whatever order it came. */
function providerState({ messages }: ProviderConversationSnapshot): string {
  const states = messages.map((message) => [message.remoteId, message.isRead, message.locations.toSorted()])
  return JSON.stringify(states.map((state) => JSON.stringify(state)).sort())
}
