import type { ProviderConversationSnapshot, ProviderMessageState } from '@tolvane/core/mail-source.ts'
import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import type { FakeMailbox } from '@tolvane/testkit/gmail/fake-mailbox.ts'
import { expect, test } from 'vitest'

const CONVERSATION = 'thread-1'
const ARCHIVE = { kind: 'archive', sourceRemoteId: 'INBOX' } as const

/** A conversation of two received mails, the user's reply and a draft, as the mirror holds it. */
async function conversation() {
  const connected = await connectedSource()
  const { mailbox, source } = connected
  const folders = ['inbox', 'inbox', 'sentitems', 'drafts']
  for (const [index, folder] of folders.entries()) {
    mailbox.add({ id: `m${index}`, conversationId: CONVERSATION, folder, receivedAt: `2026-03-02T09:0${index}:00Z` })
  }
  mailbox.add({ subject: 'Something else' })
  const mirrored: ProviderConversationSnapshot = {
    threadId: 'thread',
    remoteThreadId: CONVERSATION,
    accountId: 'account-1',
    localMarkedUnread: true,
    messages: [0, 1, 2, 3].map((index) => ({
      messageId: `local-${index}`,
      remoteId: `m${index}`,
      isRead: false,
      isFromMe: false,
      locations: [],
      internetMessageId: null,
    })),
  }
  return { ...connected, mirrored, before: await source.fetchConversation(mirrored) }
}

const labelsIn = (mailbox: FakeMailbox) =>
  ['m0', 'm1', 'm2', 'm3'].map((id) => [...(mailbox.messages.get(id)?.labelIds ?? [])].sort().join(' '))

const labelsOf = ({ isRead, locations }: ProviderMessageState) =>
  [...locations, ...(isRead ? [] : ['UNREAD'])].sort().join(' ')

const UNCHANGED = ['INBOX UNREAD', 'INBOX UNREAD', 'SENT UNREAD', 'DRAFT UNREAD']

test('a conversation is read as it is now, with our ids where we know them', async () => {
  const { mailbox, source, mirrored, before } = await conversation()
  expect(before).toMatchObject({ threadId: 'thread', localMarkedUnread: true })
  expect(before.messages[2]).toEqual({
    messageId: 'local-2',
    remoteId: 'm2',
    isRead: false,
    isFromMe: true,
    locations: ['SENT'],
    internetMessageId: null,
    receivedAt: '2026-03-02T09:02:00.000Z',
  })
  const unknown = mailbox.add({ conversationId: CONVERSATION, receivedAt: '2026-03-02T09:05:00Z' })
  mailbox.remove('m0')
  const found = await source.fetchConversation(mirrored)
  expect(found.messages.map(({ messageId }) => messageId)).toEqual(['local-1', 'local-2', 'local-3', unknown])
})

test.each([
  [ARCHIVE, ['UNREAD', 'UNREAD', 'SENT UNREAD', 'DRAFT UNREAD']],
  [{ kind: 'set-read', read: true }, ['INBOX', 'INBOX', 'SENT', 'DRAFT UNREAD']],
  [
    { kind: 'move', sourceRemoteId: 'INBOX', destinationRemoteId: 'STARRED' },
    ['STARRED UNREAD', 'STARRED UNREAD', 'SENT STARRED UNREAD', 'DRAFT UNREAD'],
  ],
  [
    { kind: 'move', sourceRemoteId: 'SENT', destinationRemoteId: 'STARRED' },
    ['INBOX STARRED UNREAD', 'INBOX STARRED UNREAD', 'SENT STARRED UNREAD', 'DRAFT UNREAD'],
  ],
  [
    { kind: 'set-labels', add: ['STARRED'], remove: ['UNREAD'] },
    ['INBOX STARRED', 'INBOX STARRED', 'SENT STARRED', 'DRAFT UNREAD'],
  ],
] as const)('%o changes the labels in one request, and its undo brings them back', async (action, labels) => {
  const { gmail, mailbox, source, before } = await conversation()
  const { after, succeeded, failed } = await source.applyConversationAction(before, action)
  expect(labelsIn(mailbox)).toEqual(labels)
  expect([succeeded.length, failed]).toEqual([3, []])
  expect(gmail.requests.filter(({ method }) => method === 'POST')).toHaveLength(1)

  const undone = await source.restoreConversationState(before, after)
  expect(undone.succeeded).toHaveLength(3)
  expect(labelsIn(mailbox)).toEqual(UNCHANGED)
})

test('marking as unread is the opposite of marking as read', async () => {
  const { mailbox, source, before } = await conversation()
  await source.applyConversationAction(before, { kind: 'set-read', read: true })
  await source.applyConversationAction(before, { kind: 'set-read', read: false })
  expect(labelsIn(mailbox)).toEqual(UNCHANGED)
})

test('a conversation of drafts alone is left in peace', async () => {
  const { gmail, source, before } = await conversation()
  const drafts = { ...before, messages: before.messages.slice(3) }
  gmail.requests.length = 0
  const result = await source.applyConversationAction(drafts, { kind: 'set-labels', add: ['STARRED'], remove: [] })
  expect(result).toEqual({ after: drafts, succeeded: [], failed: [] })
  expect(gmail.requests).toEqual([])
})

test('an undo does not overrule what was done elsewhere since', async () => {
  const { gmail, mailbox, source, before } = await conversation()
  const { after } = await source.applyConversationAction(before, ARCHIVE)
  mailbox.label('m2', { add: ['STARRED'] })
  gmail.requests.length = 0
  await expect(source.restoreConversationState(before, after)).rejects.toThrow(
    'This conversation changed in Gmail after the action. Refresh before changing it again.',
  )
  expect(gmail.requests.filter(({ method }) => method !== 'GET')).toEqual([])
})

test('an undo leaves alone the mail that has come since', async () => {
  const { mailbox, source, before } = await conversation()
  const { after } = await source.applyConversationAction(before, ARCHIVE)
  const late = mailbox.add({ conversationId: CONVERSATION })
  await source.restoreConversationState(before, after)
  expect(labelsIn(mailbox)).toEqual(UNCHANGED)
  expect(mailbox.messages.get(late)?.labelIds).toEqual(new Set(['INBOX', 'UNREAD']))
})

test('what Gmail answers holds, though the conversation is some seconds behind', async () => {
  const { mailbox, source, before } = await conversation()
  mailbox.fallBehind()
  const { after } = await source.applyConversationAction(before, ARCHIVE)
  expect(after.messages.map(labelsOf)).toEqual(labelsIn(mailbox))

  const undone = await source.restoreConversationState(before, after)
  expect(labelsIn(mailbox)).toEqual(UNCHANGED)
  expect(undone.after.messages.map(labelsOf)).toEqual(UNCHANGED)
})

test('what Gmail answers holds, though it then refuses to tell the conversation', async () => {
  const { gmail, mailbox, source, before } = await conversation()
  let isBusy = false
  gmail.fault = ({ method }) => {
    isBusy ||= method !== 'GET'
    return isBusy && method === 'GET' ? { status: 429 } : null
  }
  const { after } = await source.applyConversationAction(before, ARCHIVE)
  expect(after.messages.map(labelsOf)).toEqual(labelsIn(mailbox))

  isBusy = false
  const undone = await source.restoreConversationState(before, after)
  expect(labelsIn(mailbox)).toEqual(UNCHANGED)
  expect(undone.after.messages.map(labelsOf)).toEqual(UNCHANGED)
})

test('an undo says which message it could not restore, and passes over one that is gone', async () => {
  const { gmail, mailbox, source, before } = await conversation()
  await source.applyConversationAction(before, ARCHIVE)
  mailbox.remove('m2')
  const after = await source.fetchConversation(before)
  gmail.fault = ({ path }) => (path.startsWith('/messages/m0/') ? { status: 400 } : null)
  const { succeeded, failed } = await source.restoreConversationState(before, after)
  expect(succeeded).toEqual(['local-1'])
  expect(failed).toMatchObject([{ messageId: 'local-0', error: { message: expect.stringMatching(/^Gmail 400 on /) } }])
})

test.each(['no answer', 'answer lost', { status: 409 }] as const)(
  'with the fault %o at any request, the result tells what is so',
  async (fault) => {
    for (let request = 1; request <= 6; request++) {
      const { gmail, mailbox, source, before } = await conversation()
      const start = gmail.requests.length
      gmail.fault = ({ number }) => (number === start + request ? fault : null)
      const result = await source.applyConversationAction(before, ARCHIVE).catch(() => null)
      if (!result) continue // the caller learns that it has to look again
      expect(result.after.messages.map(labelsOf)).toEqual(labelsIn(mailbox))

      const undone = await source.restoreConversationState(before, result.after).catch(() => null)
      if (undone?.failed.length === 0) expect(labelsIn(mailbox)).toEqual(UNCHANGED)
    }
  },
)
