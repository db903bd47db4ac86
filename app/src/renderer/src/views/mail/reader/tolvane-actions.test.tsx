import { fireEvent, screen, within } from '@testing-library/react'
import { threadMessage } from '@tolvane/testkit/page/thread-message.ts'
import { expect, test } from 'vitest'
import type { AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import { mailbox, open, pass, press, reader, show, subjects } from '../testing/shown-inbox.tsx'

const NEWEST = '2026-03-29T09:30:00.000Z'
const notes = () => document.querySelector('.change-notes')?.textContent

test('a conversation is done as far as it was shown, and a refusal is said', async () => {
  const { answers } = mailbox.bridge
  answers.threadMessages = () => [threadMessage('m1'), { ...threadMessage('m2'), receivedAt: NEWEST }]
  answers.completeThread = () => 'a1'
  answers.snoozeThread = () => {
    throw new Error('The local store is busy.')
  }
  await show()
  await open('Minutes')
  await press('Done', reader())
  expect(mailbox.bridge.calls('completeThread')).toEqual([['Minutes', NEWEST]])
  expect(notes()).toBe('Marked 1 thread done')
  await press('Snooze', reader())
  expect(screen.getByRole('alert').textContent).toContain('The local store is busy.')
})

test('mail that keeps a conversation open is shown, and then it can be done', async () => {
  const messages = [threadMessage('m1', { isUnread: true })]
  mailbox.bridge.answers.threadMessages = () => [...messages]
  mailbox.bridge.answers.completeThread = (_, newestShown) => (newestShown === NEWEST ? 'a1' : null)
  await show()
  await open('Minutes')
  await pass(1500)
  messages.push(threadMessage('m2', { isUnread: true, receivedAt: NEWEST }))
  await press('Done', reader())
  expect(notes()).toBe('Left 1 thread open — new mail has come in, and shows here now')
  expect(within(reader()).getByText('The text of m2')).toBeTruthy()
  await pass(1999)
  expect(mailbox.bridge.calls('mutateMailbox')).toEqual([]) // nobody reads the new mail in half a second
  await pass(1)
  expect(mailbox.bridge.calls('mutateMailbox')).toHaveLength(1)
  await press('Done', reader())
  expect(notes()).toBe('Marked 1 thread done')
})

test('a hidden conversation leaves the reader, unless the user has gone on', async () => {
  await show()
  const held = mailbox.bridge.hold('setThreadHidden')
  const hide = async (subject: string) => {
    mailbox.mail = mailbox.mail.filter(({ threadId }) => threadId !== subject)
    held.find(({ args }) => args[0] === subject)?.answer('a1')
    await pass()
  }
  await open('Minutes')
  await press('Hide', reader())
  fireEvent.keyDown(reader(), { key: 'j' })
  await pass()
  await hide('Minutes')
  expect(within(reader()).getByRole('heading', { name: 'Racks' })).toBeTruthy()
  await press('Hide', reader())
  await hide('Racks')
  expect(screen.queryByRole('region', { name: 'Conversation reader' })).toBeNull()
  expect(subjects()).toEqual(['Invoice', 'Stove'])
})

test('a search for commitments says that it goes on, and what came of it', async () => {
  await show()
  const held = mailbox.bridge.hold('extractTasks')
  await open('Minutes')
  await press('Tasks', reader())
  await press('Tasks', reader())
  expect(notes()).toBe('Reading the thread for commitments…')
  await press('Mark read', reader())
  const found = {
    scanned: 1,
    created: 2,
    declined: 0,
    failed: 0,
    costCents: null,
    durationMs: 4000,
    limitReached: false,
  }
  held[0]?.answer(found)
  await pass()
  expect(notes()).toMatch(/^Found 2 commitments · 4.0s · added to Tasks.*Undo$/) // that of the other change stays
  expect(held).toHaveLength(1)
})

test('failed work is retried on the conversation that it names, and on no other', async () => {
  const incident = { id: 'i1', resolvedAt: null, targetIds: ['Minutes'] } as unknown as AgentFailureIncidentView
  mailbox.bridge.answers.agentFailureHistory = () => [incident]
  mailbox.bridge.answers.retryFailedItems = () => ({ completed: 1, failed: 0, untouched: 0 })
  const retry = () => within(reader()).queryByRole('button', { name: 'Retry failed items' })
  await show()
  await open('Minutes')
  expect(retry()).toBeTruthy()
  const held = mailbox.bridge.hold('agentFailureHistory') // the next conversation doesn't wait for it
  fireEvent.keyDown(reader(), { key: 'j' })
  expect(retry()).toBeNull()
  fireEvent.keyDown(reader(), { key: 'k' })
  mailbox.bridge.answers.agentFailureHistory = () => []
  held[0]?.answer([incident])
  retry()?.focus()
  await press('Retry failed items', reader())
  expect(retry()).toBeNull()
  expect(document.activeElement?.textContent).toBe('Tasks') // its neighbour: the keys of the reader go on working
  expect(notes()).toBe('Retried 1 pending items: 1 finished, 0 failed.')
})
