import { fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { threadMessage as message } from '@tolvane/testkit/page/thread-message.ts'
import { expect, test, vi } from 'vitest'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import { ThreadReader } from './ThreadReader.tsx'

/** The reader on one thread, whose messages are given. */
function show(...messages: ThreadMessageView[]): FakeBridge {
  const fake = new FakeBridge({ threadMessages: () => messages })
  vi.stubGlobal('tolvane', fake.tolvane)
  render(<ThreadReader threadId="t1" />)
  return fake
}

test('the newest message is open, the earlier ones open one by one', async () => {
  show(message('m1'), message('m2', { isFromMe: true, hasAttachments: true }), message('m3'))
  const newest = await screen.findByRole('article', { name: 'Latest message from Ana Keller' })
  expect(newest.textContent).toContain('The text of m3')
  screen.getByText('3 messages · oldest to newest')

  const [first, second] = screen.getAllByRole('group')
  expect(first?.textContent).toMatch(/^ReceivedAna Keller.*The text of m1$/)
  expect(second?.textContent).toMatch(/^Sent by youYou.*attachmentThe text of m2$/)
  fireEvent.click(within(first as HTMLElement).getByText('The text of m1'))
  await expect.poll(() => screen.getAllByText('The text of m1')).toHaveLength(2)
  expect(screen.getAllByText('The text of m2')).toHaveLength(1)
})

test('an earlier message of which only the beginning came is read when it is opened', async () => {
  const fake = show(message('m1', { isBeginning: true }), message('m2', { isBeginning: true }), message('m3'))
  const reads = fake.hold('threadMessage')
  fireEvent.click(await screen.findByText('The text of m1'))
  await expect.poll(() => reads[0]?.args).toEqual(['t1', 'm1'])
  reads[0]?.answer(message('m1', { bodyText: 'All that m1 says' }))
  await screen.findByText('All that m1 says')
  fireEvent.click(screen.getByText('The text of m2'))
  await expect.poll(() => reads[1]?.args).toEqual(['t1', 'm2'])
  reads[1]?.answer(null)
  await screen.findByText(/^The message isn’t stored any more/)
})

test('an earlier message that is struck out as a whole is so in its line', async () => {
  show(message('m1', { bodyText: '~~At nine.~~\n\n~~Bring the plans.~~' }), message('m2'))
  expect((await screen.findByText('At nine. Bring the plans.')).tagName).toBe('S')
})

test('what the user reads stays open when newer messages follow it', async () => {
  const messages = [message('m1'), message('m2')]
  vi.stubGlobal('tolvane', new FakeBridge({ threadMessages: () => [...messages] }).tolvane)
  const { rerender } = render(<ThreadReader threadId="t1" revision={0} />)
  await screen.findByText('The text of m2')
  for (const [index, id] of ['m3', 'm4'].entries()) {
    messages.push(message(id))
    rerender(<ThreadReader threadId="t1" revision={index + 1} />)
    await screen.findByText(`The text of ${id}`)
  }
  const openOnes = screen.getAllByRole<HTMLDetailsElement>('group').map(({ open }) => open)
  expect(openOnes).toEqual([false, true, true])
  expect(screen.getAllByText('The text of m3')).toHaveLength(2) // its preview, and itself
})

test('a single message has no conversation around it', async () => {
  show(message('m1', { isFromMe: true }))
  await screen.findByRole('article', { name: 'Latest message from You' })
  expect(screen.queryByText(/oldest to newest/)).toBeNull()
  expect(screen.queryByRole('group')).toBeNull()
})

test.each<[string, Partial<ThreadMessageView>, RegExp]>([
  ['a preview for want of a body', { bodyText: ' \n ', preview: 'Hello' }, /Hello.*Preview only — the full message/],
  ['nothing', { bodyText: null }, /No message text was stored for this one\./],
  ['a rich body without content', { bodyRich: { version: 1, blocks: [] } }, /The text of m1/],
  [
    'a rich body before the plain one',
    {
      bodyRich: { version: 1, blocks: [{ kind: 'paragraph', spans: [{ kind: 'text', text: 'Rich' }] }] },
      preview: 'P',
    },
    /Rich$/,
  ],
  ['attachments that were not read', { hasAttachments: true }, /has attachments/],
  [
    'attachments that were read',
    { hasAttachments: true, attachmentText: 'Due 3 May' },
    /attachments indexed.*View ext/,
  ],
  ['a page of its own', { webLink: 'https://mail.google.com/x' }, /Open in Gmail →/],
  ['an end that is missing', { webLink: 'https://mail.google.com/x', isCut: true }, /The text of m1Open in Gmail →/],
])('a message with %s', async (_name, change, text) => {
  show(message('m1', change))
  expect((await screen.findByRole('article')).textContent).toMatch(text)
})

test('the small print of a bulk mail stands in a footer', async () => {
  const bodyText = ['News', 'Bread is back.', 'Come and see.', 'Unsubscribe here.', 'Westbrook'].join('\n\n')
  show(message('m1', { bodyText }))
  const footer = (await screen.findByText(/Unsubscribe here/)).closest('footer')
  expect(footer?.textContent).toContain('Westbrook')
  expect(footer?.textContent).not.toContain('Come and see')
})

test('the status says how the last attachment fared', async () => {
  const attachment = { id: 'a1', filename: 'plan.pdf', mimeType: null, sizeBytes: 1536, isInline: false }
  const fake = show(message('m1', { attachments: [attachment, { ...attachment, id: 'a2', sizeBytes: null }] }))
  const saves = fake.hold('saveIncomingAttachment')
  const [first, second] = await screen.findAllByRole('button')
  expect([first?.textContent, second?.textContent]).toEqual(['Save As… plan.pdf 1.5 KB', 'Save As… plan.pdf'])

  fireEvent.click(first as HTMLElement, { detail: 1 })
  fireEvent.click(first as HTMLElement, { detail: 2 }) // a double click opens one dialog
  fireEvent.click(second as HTMLElement, { detail: 1 })
  expect(fake.calls('saveIncomingAttachment')).toEqual([
    ['m1', 'a1'],
    ['m1', 'a2'],
  ])
  saves[1]?.answer(true)
  await screen.findByText('plan.pdf saved.')
  saves[0]?.fail('Attachment download is not available for this mailbox.')
  await expect
    .poll(() => screen.getByRole('status').textContent)
    .toBe('Attachment download is not available for this mailbox.')
  fireEvent.click(first as HTMLElement)
  saves[2]?.answer(false)
  await expect.poll(() => screen.queryByRole('status')).toBeNull()
})

test('a thread that can’t be read says so, and the next one begins anew', async () => {
  const fake = new FakeBridge()
  const reads = fake.hold('threadMessages')
  vi.stubGlobal('tolvane', fake.tolvane)
  const { rerender } = render(<ThreadReader threadId="t1" />)
  screen.getByText('Reading…')
  reads[0]?.fail('The local store is not open.')
  await screen.findByText('Could not read the thread: The local store is not open.')

  rerender(<ThreadReader threadId="t2" />)
  screen.getByText('Reading…')
  reads[1]?.answer([])
  await screen.findByText(/^No messages are stored for this thread\./)
})
