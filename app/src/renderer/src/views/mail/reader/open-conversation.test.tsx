import { fireEvent, screen, within } from '@testing-library/react'
import { threadMessage } from '@tolvane/testkit/page/thread-message.ts'
import { expect, test, vi } from 'vitest'
import { StoredDraft } from '../../../compose/testing/stored-draft.ts'
import { CONNECTED } from '../../../testing/quiet-system.ts'
import { activeThread } from '../../../window/commands/active-thread.ts'
import {
  list,
  mailAbout,
  mailbox,
  open,
  pass,
  press,
  reader,
  show,
  subjects,
  tick,
  ticked,
} from '../testing/shown-inbox.tsx'

test('a message read for two seconds is marked read, and nothing else changes by it', async () => {
  await show()
  await press('Unread', list())
  const running = mailbox.bridge.hold('mutateMailbox')
  tick('Racks')
  await press('Archive', list())
  tick('Stove', 'Minutes')
  await open('Minutes')
  const before = screen.getByText(/j\/k/).textContent
  await pass(1999)
  expect(running).toHaveLength(1)
  await pass(1)
  expect(running[1]?.args.slice(0, 2)).toEqual([
    { kind: 'conversations', conversationIds: ['Minutes'], newestShown: { Minutes: threadMessage('').receivedAt } },
    { kind: 'set-read', read: true },
  ])
  mailbox.mail = mailbox.mail.map((row) => (row.threadId === 'Minutes' ? { ...row, unread: false } : row))
  running[1]?.answer({ groupId: '', requested: 1, succeeded: 1, failed: [], operationIds: ['o1'] })
  await pass()

  expect(screen.getByRole('button', { name: 'Mark unread' })).toBeTruthy()
  expect(screen.getByText(/j\/k/).textContent).toBe(before)
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
  expect(screen.getByRole('button', { name: 'Cancel unstarted' })).toBeTruthy()
  fireEvent.keyDown(reader(), { key: 'Escape' })
  await pass()
  expect(subjects()).toEqual(['Invoice', 'Minutes', 'Racks', 'Stove'])
  expect(ticked()).toBe('2 selected')
})

test('what the user marks unread stays so until another conversation was open', async () => {
  mailbox.mail = [mailAbout('Invoice', { unread: false }), mailAbout('Minutes', { unread: false })]
  await show()
  await open('Invoice')
  await press('Mark unread')
  await pass(5000)
  fireEvent.keyDown(reader(), { key: 'Escape' })
  await pass()
  await open('Invoice')
  await pass(5000)
  expect(mailbox.bridge.calls('mutateMailbox')).toHaveLength(1)
  fireEvent.keyDown(reader(), { key: 'j' })
  fireEvent.keyDown(reader(), { key: 'k' })
  await pass(2000)
  expect(mailbox.bridge.calls('mutateMailbox')[1]?.[1]).toEqual({ kind: 'set-read', read: true })
})

test('a window without the focus reads nothing', async () => {
  vi.mocked(document.hasFocus).mockReturnValue(false)
  await show()
  await open('Invoice')
  await pass(5000)
  vi.mocked(document.hasFocus).mockReturnValue(true)
  fireEvent.focus(window)
  await pass(1000)
  fireEvent.blur(window)
  await pass(5000)
  expect(mailbox.bridge.calls('mutateMailbox')).toEqual([])
  fireEvent.focus(window)
  await pass(2000)
  expect(mailbox.bridge.calls('mutateMailbox')).toHaveLength(1)
})

test('a read mark that is refused stays out of the way of the mail', async () => {
  mailbox.bridge.answers.mutateMailbox = () => {
    throw new Error('You are offline. Mailbox changes are not queued.')
  }
  await show()
  await open('Invoice')
  await pass(2000)
  expect(screen.queryByRole('alert')).toBeNull()
  await press('‹ Back')
  expect(screen.getByRole('alert').textContent).toContain('You are offline.')
})

test('why an archive failed is not lost to a read mark that fails after it', async () => {
  mailbox.bridge.answers.mutateMailbox = (_, action) => {
    throw new Error(action.kind === 'archive' ? 'Outlook has no Archive folder.' : 'You are offline.')
  }
  await show()
  await open('Invoice')
  await press('Archive', reader())
  await pass(2000)
  expect(mailbox.bridge.calls('mutateMailbox')).toHaveLength(2)
  expect(screen.getByRole('alert').textContent).toContain('Outlook has no Archive folder.')
})

test('while the user can take a change back, nothing else changes the conversation', async () => {
  Object.assign(mailbox.bridge.answers, {
    mailboxCapabilities: () => ({ ...CONNECTED.capabilities, labels: 'available' }),
    conversationLabelStates: () => [],
    undoMailboxOperation: () => undefined,
  })
  await show()
  const changes = mailbox.bridge.hold('mutateMailbox')
  await open('Invoice')
  await press('Labels…')
  await press('Apply labels')
  await pass(3000)
  changes[0]?.answer({ groupId: '', requested: 1, succeeded: 1, failed: [], operationIds: ['o1'] })
  await pass()
  await pass(9000)
  expect(changes).toHaveLength(1)

  screen.getByRole('button', { name: 'Undo' }).focus()
  await press('Undo')
  await pass()
  expect(document.activeElement).toBe(screen.getByRole('region', { name: 'Conversation content' })) // for j and Escape
  await pass(2000)
  expect(changes[1]?.args[1]).toEqual({ kind: 'set-read', read: true })
})

test('the reader moves its own conversation, whatever is selected in the list', async () => {
  await show()
  tick('Invoice', 'Minutes')
  await open('Racks')
  await press('Move to…', reader())
  expect(within(screen.getByRole('dialog')).queryByRole('button', { name: 'Inbox' })).toBeNull()
  await press('Vendors', screen.getByRole('dialog'))
  expect(mailbox.bridge.calls('mutateMailbox')).toMatchObject([
    [
      { kind: 'conversations', conversationIds: ['Racks'] },
      { kind: 'move', sourceLocationId: 'Inbox', destinationLocationId: 'Vendors' },
    ],
  ])
  expect(screen.queryByRole('region', { name: 'Conversation reader' })).toBeNull() // it has left the list
  expect(ticked()).toBe('2 selected')
})

test('newer mail that keeps an archived conversation in the list shows, under its own sender', async () => {
  await show()
  await open('Racks')
  const changes = mailbox.bridge.hold('mutateMailbox')
  await press('Archive', reader())
  mailbox.mail = [mailAbout('Racks', { senderName: 'Ben', latestMessageId: 'from Ben' })]
  mailbox.bridge.answers.threadMessages = () => [threadMessage('Racks'), threadMessage('from Ben', { isUnread: true })]
  changes[0]?.answer({ groupId: '', requested: 1, succeeded: 1, failed: [], operationIds: ['o1'] })
  await pass()
  expect(reader().querySelector('.inbox-reader__facts')?.textContent).toContain('Ben')
  expect(reader().querySelectorAll('[data-message-id]')).toHaveLength(2)
  expect(within(reader()).getByRole('button', { name: 'Undo' })).toBeTruthy()
})

test('a held key archives once: newer mail may show by then', async () => {
  await show()
  await open('Racks')
  const archive = within(reader()).getByRole('button', { name: 'Archive' })
  const becomesClick = (repeat: boolean) => fireEvent.keyDown(archive, { key: 'Enter', repeat }) // unless it is prevented
  expect([becomesClick(false), becomesClick(true)]).toEqual([true, false])
})

test('mail that comes to show behind a dialog is not moved by it', async () => {
  await show()
  await open('Racks')
  const changes = mailbox.bridge.hold('mutateMailbox')
  await press('Archive', reader())
  await press('Move to…', reader())
  mailbox.bridge.answers.threadMessages = () => [threadMessage('new', { receivedAt: '2026-03-02T09:00:00.000Z' })]
  changes[0]?.answer({ groupId: '', requested: 1, succeeded: 1, failed: [], operationIds: ['o1'] })
  await pass()
  expect(screen.getByText('The text of new')).toBeTruthy()
  await press('Vendors', screen.getByRole('dialog'))
  expect(changes[1]?.args[0]).toMatchObject({ newestShown: { Racks: threadMessage('').receivedAt } })
})

test.each([
  ['answers the newest mail, of which the list may not know yet', 'from Ana', ['from Ana', 'from Ben'], 'from Ben'],
  ['answers the mail that they have passed on', 'from Ana', ['from Ana', 'to the lawyer'], 'from Ana'],
  [
    'answers their own mail where the list shows that one',
    'to the lawyer',
    ['from Ana', 'to the lawyer'],
    'to the lawyer',
  ],
  ['forwards what is open before them, their own mail too', 'from Ana', ['from Ana', 'to Ana'], 'to Ana', 'Forward'],
])('the user %s', async (_, latestMessageId, ids, sourceMessageId, button = 'Reply') => {
  mailbox.mail = [mailAbout('Contract', { latestMessageId })]
  mailbox.bridge.answers.threadMessages = () => ids.map((id) => threadMessage(id, { isFromMe: id.startsWith('to') }))
  await show()
  await open('Contract')
  const created = mailbox.bridge.hold('createComposeDraft')
  await press(button)
  expect(created[0]?.args).toMatchObject([{ threadId: 'Contract', sourceMessageId, reuse: true }])
})

test('a mail opened from Sent is read with the answer that came to it', async () => {
  mailbox.mail = [mailAbout('Offer', { unread: false }), mailAbout('Racks', { unread: false })]
  mailbox.bridge.answers.threadMessages = (threadId) => [
    threadMessage('sent', { isFromMe: true }),
    threadMessage('answer', { isUnread: threadId === 'Offer' }),
  ]
  await show()
  await open('Racks')
  await pass(5000)
  expect(mailbox.bridge.calls('mutateMailbox')).toEqual([])
  fireEvent.keyDown(reader(), { key: 'k' })
  await pass()
  await pass(2000)
  expect(mailbox.bridge.calls('mutateMailbox')).toMatchObject([
    [{ conversationIds: ['Offer'] }, { kind: 'set-read', read: true }],
  ])
  expect(within(reader()).getByRole('button', { name: 'Mark unread' })).toBeTruthy()
})

test('a conversation that the user has marked unread here can be marked read, though its mail is', async () => {
  mailbox.mail = [mailAbout('Offer', { markedUnread: true })]
  mailbox.bridge.answers.threadMessages = () => [threadMessage('m1')]
  await show()
  await open('Offer')
  await press('Mark read', reader())
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.[1]).toEqual({ kind: 'set-read', read: true })
})

test('an answer that can’t be begun says so over the mail that it is for', async () => {
  await show()
  await open('Invoice')
  const created = mailbox.bridge.hold('createComposeDraft')
  activeThread()?.reply('forward') // the menu's
  await press('Reply')
  expect(created.map(({ args }) => args)).toEqual([
    [{ mode: 'forward', threadId: 'Invoice', sourceMessageId: 'Invoice', reuse: true }],
  ])
  created[0]?.fail('No mailbox is connected.')
  await pass()
  expect(within(reader()).getByRole('alert').textContent).toContain('No mailbox is connected.')
  await press('‹ Back')
  expect(activeThread()).toBeUndefined()
})

test('an answer opens under its own conversation alone', async () => {
  await show()
  await open('Invoice')
  const created = mailbox.bridge.hold('createComposeDraft')
  await press('Reply')
  fireEvent.keyDown(reader(), { key: 'j' })
  created[0]?.answer(new StoredDraft({ threadId: 'Invoice' }).draft)
  await pass()
  expect(mailbox.bridge.calls('focusComposeWindow')).toEqual([])
  expect(document.querySelector('[data-dock-open=true]')).toBeNull()
})
