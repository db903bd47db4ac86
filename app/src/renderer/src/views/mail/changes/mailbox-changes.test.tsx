import { fireEvent, screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { CONNECTED } from '../../../testing/quiet-system.ts'
import { carryThreads } from '../list/thread-drag.ts'
import {
  LOCATIONS,
  list,
  location,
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

test('of an archived selection stays selected what failed, and the rest can be undone', async () => {
  await show()
  tick('Invoice', 'Minutes', 'Racks')
  mailbox.bridge.answers.mutateMailbox = (_target, _action, groupId = '') => {
    mailbox.mail = mailbox.mail.filter(({ threadId }) => threadId === 'Minutes' || threadId === 'Stove')
    const message = 'Graph 429 on https://graph.microsoft.com/v1.0/me/messages/m1/move: Too many requests.'
    const failed = [{ threadId: 'Minutes', message }]
    return { groupId, requested: 3, succeeded: 2, failed, operationIds: ['o1', 'o2'] }
  }
  await press('Archive', list())
  expect(subjects()).toEqual(['Minutes', 'Stove'])
  expect(ticked()).toBe('1 selected')
  expect(screen.getByRole('alert').textContent).toContain('2 changed; 1 failed. Graph 429: Too many requests.')
  expect(screen.getByText('Archive confirmed by provider.')).toBeTruthy()

  const undoing = mailbox.bridge.hold('undoMailboxOperation')
  await press('Undo')
  await pass(20_000) // the offer stays while it is carried out
  expect(undoing.map(({ args }) => args[0])).toEqual(['o1', 'o2'])
  for (const each of undoing) each.answer()
  await pass()
  expect(screen.getByText('Mailbox state restored exactly.')).toBeTruthy()
  await pass(3000)
  expect(screen.queryByText('Mailbox state restored exactly.')).toBeNull()
})

test('a change is about the mail that the list has shown, on whatever page', async () => {
  mailbox.bridge.answers.mailboxCount = () => 1204
  await show()
  tick('Racks')
  mailbox.mail = [mailAbout('Minutes', { receivedAt: '2026-02-15T09:00:00.000Z' })]
  await press('Next')
  tick('Minutes')
  await press('Archive', list())
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.[0]).toEqual({
    kind: 'conversations',
    conversationIds: ['Racks', 'Minutes'],
    newestShown: { Racks: '2026-02-14T12:00:00.000Z', Minutes: '2026-02-15T09:00:00.000Z' },
  })
})

test('mail that comes to a selected conversation is not part of the change: its row may be out of sight', async () => {
  const update = await show()
  tick('Racks')
  mailbox.mail = [mailAbout('Racks', { receivedAt: '2026-02-15T09:00:00.000Z' })]
  await update({ connection: { ...CONNECTED, sync: { ...CONNECTED.sync, lastSyncAt: '2026-02-15T09:01:00.000Z' } } })
  await press('Archive', list())
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.[0]).toMatchObject({
    newestShown: { Racks: '2026-02-14T12:00:00.000Z' },
  })
})

test('a change that had nothing to change leaves the way back from the one before', async () => {
  await show()
  tick('Racks')
  await press('Archive', list())
  mailbox.bridge.answers.mutateMailbox = () => ({
    groupId: '',
    requested: 1,
    succeeded: 1,
    failed: [],
    operationIds: [],
  })
  tick('Minutes')
  await press('Read', list())
  expect(screen.getByText('Archive confirmed by provider.')).toBeTruthy()
  await pass(10_000)
  tick('Minutes')
  await press('Read', list())
  expect(screen.getByText('Mark read confirmed by provider.')).toBeTruthy()
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
})

test('an undo that broke off goes on with the rest', async () => {
  await show()
  tick('Invoice', 'Racks')
  const operationIds = ['o1', 'o2', 'o3']
  mailbox.bridge.answers.mutateMailbox = () => ({ groupId: '', requested: 3, succeeded: 3, failed: [], operationIds })
  await press('Archive', list())
  const undoing = mailbox.bridge.hold('undoMailboxOperation')
  await press('Undo')
  await pass(45_000) // as long as a line can be silent
  undoing[0]?.answer()
  undoing[1]?.fail('There is no connection to Outlook.')
  undoing[2]?.answer()
  await pass()
  await pass(9000) // the offer stands as long as after the change
  expect(screen.getByRole('alert').textContent).toContain('There is no connection to Outlook.')
  mailbox.bridge.answers.undoMailboxOperation = () => {}
  await press('Undo')
  expect(mailbox.bridge.calls('undoMailboxOperation').slice(3)).toEqual([['o2']])
  expect(screen.getByText('Mailbox state restored exactly.')).toBeTruthy()
})

test.each(['well', 'badly'])('an undo that ends %s leaves the way back from a later change', async (how) => {
  await show()
  const archive = async (name: string) => {
    tick(name)
    await press('Archive', list())
  }
  await archive('Invoice')
  const undoing = mailbox.bridge.hold('undoMailboxOperation')
  await press('Undo')
  await archive('Racks')
  if (how === 'well') undoing[0]?.answer()
  else undoing[0]?.fail('There is no connection to Outlook.')
  await pass()
  await press('Undo')
  expect(undoing.map(({ args }) => args[0])).toEqual(['Invoice', 'Racks'])
})

test('a conversation that was archived closes, also when an undo of another ends just then', async () => {
  await show()
  tick('Invoice')
  await press('Archive', list())
  const undoing = mailbox.bridge.hold('undoMailboxOperation')
  await press('Undo')
  await open('Racks')
  const reads = mailbox.bridge.hold('mailboxPage')
  await press('Archive', reader())
  undoing[0]?.answer()
  await pass()
  for (let turn = 0; turn < 3; turn++) {
    reads[turn]?.answer(mailbox.mail)
    await pass()
  }
  expect(screen.queryByRole('region', { name: 'Conversation reader' })).toBeNull()
})

test('from all mail a hit is taken out of the inbox, and the user hears when it lies elsewhere', async () => {
  await show()
  await press('All mail')
  tick('Racks')
  mailbox.bridge.answers.mutateMailbox = () => {
    const message = 'The provider did not change this conversation.'
    return {
      groupId: '',
      requested: 1,
      succeeded: 0,
      failed: [{ threadId: 'Racks', message, notIn: 'Inbox' }],
      operationIds: ['o1'],
    }
  }
  await press('Archive', list())
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.[1]).toEqual({ kind: 'archive', sourceLocationId: 'Inbox' })
  expect(screen.getByRole('alert').textContent).toContain('0 changed; 1 failed. This conversation is not in Inbox.')
})

test('a refused change leaves the selection, and says why', async () => {
  await show()
  tick('Invoice', 'Racks')
  mailbox.bridge.answers.mutateMailbox = () => {
    throw new Error('You are offline. Mailbox changes are not queued.')
  }
  await press('Read', list())
  expect(ticked()).toBe('2 selected')
  expect(screen.getByRole('alert').textContent).toContain('You are offline.')
  await press('Dismiss')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('the user agrees to a number, and to the new one when it has changed', async () => {
  const confirm = vi.spyOn(window, 'confirm').mockReturnValue(true)
  mailbox.bridge.answers.preflightMailbox = () => 1204
  mailbox.bridge.answers.mailboxCount = () => 700
  await show()
  tick('Racks')
  await press('Select all matching (700 cached)')
  expect(confirm.mock.lastCall?.[0]).toBe(
    'Select all 1,204 conversations in Inbox, no search query, with read=all, attachments=all, tracked=all, route=all? The provider history is fully indexed for this preflight.',
  )
  const agreedAt = new Date().toISOString()
  await pass(1000)
  await press('Next') // reads the list, and with it another total
  expect(ticked()).toBe('1,204 selected')

  mailbox.bridge.answers.mutateMailbox = () => ({
    groupId: '',
    requested: 0,
    succeeded: 0,
    failed: [],
    operationIds: [],
    countChanged: 1205,
  })
  await pass(30_000)
  const comesAt = new Date().toISOString()
  await press('Archive', list())
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.[0]).toMatchObject({
    kind: 'query',
    query: { locationId: 'Inbox', offset: 0, limit: 200 },
    confirmedCount: 1204,
    listedAt: agreedAt,
  })
  expect(confirm.mock.lastCall?.[0]).toBe(
    'The matching count changed from 1,204 to 1,205. Review and confirm the new set?',
  )
  expect(ticked()).toBe('1,205 selected')
  expect(mailbox.bridge.calls('mutateMailbox')).toHaveLength(1)
  await pass(60_000)
  await press('Archive', list())
  const target = mailbox.bridge.calls('mutateMailbox')[1]?.[0] as { listedAt: string }
  expect(target.listedAt >= comesAt).toBe(true)
})

test('a number that was counted for another list is not asked about', async () => {
  const confirm = vi.spyOn(window, 'confirm')
  const counts = mailbox.bridge.hold('preflightMailbox')
  await show()
  tick('Racks')
  await press(/^Select all matching/)
  fireEvent.change(screen.getByLabelText('Search mail'), { target: { value: 'In' } })
  counts[0]?.answer(4)
  await pass()
  expect(confirm).not.toHaveBeenCalled()
  expect(ticked()).toBeUndefined()
})

test('dropped conversations move, but not to where they are', async () => {
  await show()
  const drop = async (name: string) => {
    const carried = new Map<string, string>()
    const dataTransfer = {
      setData: (type: string, text: string) => carried.set(type, text),
      getData: (type: string) => carried.get(type) ?? '',
    }
    carryThreads(dataTransfer as unknown as DataTransfer, ['Racks'])
    fireEvent.drop(screen.getByRole('button', { name }), { dataTransfer })
    await pass()
  }
  await drop('Inbox')
  expect(mailbox.bridge.calls('mutateMailbox')).toEqual([])
  await drop('Vendors')
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.slice(0, 2)).toMatchObject([
    { kind: 'conversations', conversationIds: ['Racks'] },
    { kind: 'move', sourceLocationId: 'Inbox', destinationLocationId: 'Vendors' },
  ])
})

test('folders of one name are told apart by where they lie', async () => {
  const invoices = (parentId: string) => ({ ...location(`${parentId} invoices`), displayName: 'Invoices', parentId })
  const folders = [location('Customers'), invoices('Suppliers'), invoices('Customers'), location('Suppliers')]
  mailbox.bridge.answers.mailLocations = () => [location('Inbox', 'inbox'), ...folders]
  await show()
  expect(screen.getAllByRole('button', { name: 'Invoices' }).map(({ title }) => title)).toEqual([
    'Suppliers / Invoices',
    'Customers / Invoices',
  ])
  tick('Racks')
  await press('Move to…')
  const dialog = screen.getByRole('dialog')
  expect(
    within(dialog)
      .getAllByRole('listitem')
      .map(({ textContent }) => textContent),
  ).toEqual(['Customers', 'Customers / Invoices', 'Suppliers', 'Suppliers / Invoices'])
  await press('Suppliers / Invoices', dialog)
  expect(mailbox.bridge.calls('mutateMailbox')[0]?.[1]).toMatchObject({ destinationLocationId: 'Suppliers invoices' })
})

test('a folder is made, and shows', async () => {
  const made = location('Claims')
  await show()
  mailbox.bridge.answers.createMailLocation = () => {
    mailbox.bridge.answers.mailLocations = () => [...LOCATIONS, made]
    return made
  }
  await press('New folder')
  fireEvent.change(screen.getByLabelText('Name'), { target: { value: 'Claims' } })
  await press('Create folder')
  expect(screen.getByText('Created folder “Claims” in Outlook.')).toBeTruthy()
  await press('Claims')
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Claims')
  await pass(6000)
  expect(screen.queryByText(/^Created/)).toBeNull()
})

test('while the mailbox is being prepared it can be read, not changed', async () => {
  const preparing = { ...CONNECTED.capabilities, writePreparation: { remainingConversations: 1204 } }
  mailbox.bridge.answers.mailboxCapabilities = () => preparing
  await show()
  tick('Racks')
  const archive = within(list()).getByRole<HTMLButtonElement>('button', { name: 'Archive' })
  expect(archive.disabled).toBe(true)
  expect(screen.getByText(/1,204 conversations remain/)).toBeTruthy()
  mailbox.bridge.answers.mailboxCapabilities = () => CONNECTED.capabilities
  await pass(2000)
  expect(archive.disabled).toBe(false)
})
