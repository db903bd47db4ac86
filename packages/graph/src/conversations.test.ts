import type { ProviderConversationSnapshot, ProviderMessageState } from '@tolvane/core/mail-source.ts'
import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import type { Fault } from '@tolvane/testkit/graph/fake-graph.ts'
import type { FakeMailbox } from '@tolvane/testkit/graph/fake-mailbox.ts'
import { expect, test } from 'vitest'

const CONVERSATION = "AAQk'1=="

/** A conversation of two received mails, the user's reply and a draft, as the mirror holds it. */
async function conversation() {
  const connected = await connectedSource()
  const { mailbox, source } = connected
  const add = (folder: string, from?: string) => mailbox.add({ conversationId: CONVERSATION, folder, from })
  add('inbox')
  add('inbox')
  add('sentitems', mailbox.address)
  add('drafts', mailbox.address)
  mailbox.add({ subject: 'Something else' })
  const mirrored: ProviderConversationSnapshot = {
    threadId: 'thread',
    remoteThreadId: CONVERSATION,
    accountId: 'account-1',
    localMarkedUnread: false,
    messages: membersOf(mailbox).map((message, index) => ({
      messageId: `local-${index}`,
      remoteId: message.id,
      isRead: message.isRead,
      isFromMe: message.from?.emailAddress.address === mailbox.address,
      locations: [message.parentFolderId],
      internetMessageId: message.internetMessageId,
    })),
  }
  const folderId = (role: string) => mailbox.folder(role)?.id ?? ''
  const archive = { kind: 'archive', sourceRemoteId: folderId('inbox') } as const
  return { ...connected, mirrored, folderId, archive, before: await source.fetchConversation(mirrored) }
}

const membersOf = (mailbox: FakeMailbox) =>
  [...mailbox.messages.values()].filter((message) => message.conversationId === CONVERSATION)

const placesIn = (mailbox: FakeMailbox) =>
  membersOf(mailbox).map((message) => mailbox.folder(message.parentFolderId)?.displayName)

const placesById = (mailbox: FakeMailbox) =>
  new Map(membersOf(mailbox).map((message) => [message.id, [message.parentFolderId]]))

const toldPlaces = ({ messages }: ProviderConversationSnapshot) =>
  new Map(messages.map((message) => [message.remoteId, message.locations]))

const readById = (snapshot: ProviderConversationSnapshot) =>
  Object.fromEntries(snapshot.messages.map((message) => [message.messageId, message.isRead]))

test('a conversation is read as it is now, with our ids where we know them', async () => {
  const { mailbox, source, mirrored, before } = await conversation()
  expect(before.messages.map(({ messageId }) => messageId).sort()).toEqual(['local-0', 'local-1', 'local-2', 'local-3'])

  // Known by its Message-ID alone, and one that we have never seen.
  const renamed = mirrored.messages.map((message) => ({ ...message, remoteId: message.messageId }))
  const unknown = mailbox.add({ conversationId: CONVERSATION })
  const found = await source.fetchConversation({ ...mirrored, messages: renamed })
  expect(found.messages.map(({ messageId }) => messageId).sort()).toEqual(
    ['local-0', 'local-1', 'local-2', 'local-3', unknown].sort(),
  )

  for (const { id } of membersOf(mailbox)) mailbox.remove(id)
  expect(await source.fetchConversation(mirrored)).toEqual({ ...mirrored, messages: [] })
})

test('archiving moves what was received, and the undo moves it back', async () => {
  const { mailbox, source, before, archive } = await conversation()
  const { after, succeeded, failed } = await source.applyConversationAction(before, archive)
  expect([succeeded.toSorted(), failed]).toEqual([['local-0', 'local-1'], []])
  expect(placesIn(mailbox)).toEqual(['Archive', 'Archive', 'Sent Items', 'Drafts'])

  const undone = await source.restoreConversationState(before, after)
  expect(undone.succeeded).toHaveLength(4)
  expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts'])
})

test.each([true, false])('a mail of the user to themselves goes and comes back; mirrored: %s', async (isMirrored) => {
  const { mailbox, source, mirrored, archive } = await conversation()
  const sent = mirrored.messages[2] as ProviderMessageState
  const internetMessageId = sent.internetMessageId ?? ''
  const remoteId = mailbox.add({ conversationId: CONVERSATION, from: mailbox.address, internetMessageId })
  const received = { ...sent, messageId: 'local-4', remoteId }
  const known = { ...mirrored, messages: [...mirrored.messages, ...(isMirrored ? [received] : [])] }
  const before = await source.fetchConversation(known)
  const { after } = await source.applyConversationAction(before, archive)
  expect(placesIn(mailbox)).toEqual(['Archive', 'Archive', 'Sent Items', 'Drafts', 'Archive'])
  await source.restoreConversationState(before, after)
  expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts', 'Inbox'])
})

test('a move takes only what lies in the folder it is shown in', async () => {
  const { mailbox, source, before, folderId } = await conversation()
  const projects = mailbox.addFolder('Projects')
  const action = { kind: 'move', sourceRemoteId: folderId('archive'), destinationRemoteId: projects.id } as const
  expect((await source.applyConversationAction(before, action)).succeeded).toEqual([])
  await source.applyConversationAction(before, { ...action, sourceRemoteId: folderId('inbox') })
  expect(placesIn(mailbox)).toEqual(['Projects', 'Projects', 'Sent Items', 'Drafts'])
})

test('marking as read leaves drafts alone', async () => {
  const { source, before } = await conversation()
  const { after } = await source.applyConversationAction(before, { kind: 'set-read', read: true })
  expect(readById(after)).toEqual({ 'local-0': true, 'local-1': true, 'local-2': true, 'local-3': false })
  const undone = await source.restoreConversationState(before, after)
  expect(readById(undone.after)).toEqual(readById(before))
})

test('an undo does not overrule what was done elsewhere since', async () => {
  const { graph, mailbox, source, before, archive } = await conversation()
  const { after } = await source.applyConversationAction(before, archive)
  mailbox.markRead(membersOf(mailbox)[0].id)
  graph.requests.length = 0
  await expect(source.restoreConversationState(before, after)).rejects.toThrow(
    'This conversation changed in Outlook after the action. Refresh before changing it again.',
  )
  expect(graph.requests.filter(({ method }) => method !== 'GET')).toEqual([])
})

test('an undo leaves alone the mail that has come since', async () => {
  const { mailbox, source, before, archive } = await conversation()
  const { after } = await source.applyConversationAction(before, archive)
  mailbox.add({ conversationId: CONVERSATION })
  await source.restoreConversationState(before, after)
  expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts', 'Inbox'])
})

test('what Outlook answers holds, though the list of the conversation is some seconds behind', async () => {
  const { mailbox, source, before, archive } = await conversation()
  mailbox.fallBehind()
  const { after } = await source.applyConversationAction(before, archive)
  expect(toldPlaces(after)).toEqual(placesById(mailbox))

  const undone = await source.restoreConversationState(before, after)
  expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts'])
  expect(toldPlaces(undone.after)).toEqual(placesById(mailbox))
})

test('an undo goes on when the list has caught up with a part of the change only', async () => {
  const { mailbox, source, before, archive } = await conversation()
  const { after } = await source.applyConversationAction(before, archive)
  const [first] = membersOf(mailbox)
  mailbox.move(first.id, 'inbox')
  mailbox.fallBehind()
  mailbox.move(first.id, 'archive')
  await source.restoreConversationState(before, after)
  expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts'])
})

test.each([1, 2])('what Outlook answers holds, though it refuses all else after %d writes', async (allowed) => {
  const { graph, mailbox, source, before, archive } = await conversation()
  let writes = 0
  graph.fault = ({ method }) => {
    if (method !== 'GET') writes++
    return writes > allowed || (writes === allowed && method === 'GET') ? { status: 429 } : null
  }
  const { after, succeeded } = await source.applyConversationAction(before, archive)
  expect(succeeded).toHaveLength(allowed)
  expect(toldPlaces(after)).toEqual(placesById(mailbox))

  writes = 0
  const undone = await source.restoreConversationState(before, after)
  expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts'])
  expect(toldPlaces(undone.after)).toEqual(placesById(mailbox))
})

test('mail without a conversation is changed by its own id', async () => {
  const { mailbox, source, mirrored, archive } = await conversation()
  const remoteId = mailbox.add({ subject: 'Canceled: Site visit' })
  mailbox.change(remoteId, { conversationId: undefined })
  const [message] = mirrored.messages as [ProviderMessageState]
  const alone = { ...mirrored, remoteThreadId: remoteId, messages: [{ ...message, remoteId }] }
  const before = await source.fetchConversation(alone)
  const { after } = await source.applyConversationAction(before, archive)
  expect(mailbox.in('archive')).toMatchObject([{ id: remoteId }])
  await source.restoreConversationState(before, after)
  expect(mailbox.in('archive')).toEqual([])

  mailbox.remove(remoteId)
  expect((await source.fetchConversation(alone)).messages).toEqual([])
})

test('nothing is touched without an Archive or with labels', async () => {
  const { graph, mailbox, source, before, archive } = await conversation()
  mailbox.wellKnown.delete('archive')
  await expect(source.applyConversationAction(before, archive)).rejects.toMatchObject({
    message: expect.stringContaining('Archive one message in Outlook itself, then try again.'),
    status: 404,
  })
  await expect(source.applyConversationAction(before, { kind: 'set-labels', add: [], remove: [] })).rejects.toThrow(
    'Outlook does not use Gmail labels.',
  )
  expect(graph.requests.filter(({ method }) => method !== 'GET')).toEqual([])
})

test.each<Fault>(['answer lost', 'no answer'])(
  'of a change with %o nobody says that it failed: it may have been made, or still be',
  async (fault) => {
    const { graph, source, before, archive } = await conversation()
    graph.fault = ({ path }) => (path.endsWith('/move') ? fault : null)
    await expect(source.applyConversationAction(before, archive)).rejects.toThrow('fetch failed')
  },
)

test('many changes at once keep to what Outlook bears', async () => {
  const { graph, mailbox, source, mirrored, archive } = await conversation()
  for (let n = 0; n < 30; n++) mailbox.add({ conversationId: CONVERSATION })
  const before = await source.fetchConversation(mirrored)
  const [{ failed }] = await Promise.all([
    source.applyConversationAction(before, archive),
    source.listLocations(),
    source.listFolders(),
  ])
  expect([failed, graph.refusedForRate]).toEqual([[], 0])
})

test.each(['no answer', 'answer lost', { status: 409 }] as const)(
  'with the fault %o at any request, the result tells what is so',
  async (fault) => {
    for (let request = 1; request <= 8; request++) {
      const { graph, mailbox, source, before, archive } = await conversation()
      const start = graph.requests.length
      graph.fault = ({ number }) => (number === start + request ? fault : null)
      const result = await source.applyConversationAction(before, archive).catch(() => null)
      if (!result) continue // the caller learns that it has to look again
      expect(toldPlaces(result.after)).toEqual(placesById(mailbox))
      expect(result.succeeded.length + result.failed.length).toBe(2)

      const undone = await source.restoreConversationState(before, result.after).catch(() => null)
      if (undone?.failed.length === 0) expect(placesIn(mailbox)).toEqual(['Inbox', 'Inbox', 'Sent Items', 'Drafts'])
    }
  },
)
