import { NotSentError } from '@tolvane/core/mail-errors.ts'
import type { OutgoingMessage } from '@tolvane/core/mail-source.ts'
import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import type { Fault } from '@tolvane/testkit/graph/fake-graph.ts'
import type { DisputedHabits } from '@tolvane/testkit/graph/fake-mailbox.ts'
import { describe, expect, test, vi } from 'vitest'
import { GraphError } from './graph-error.ts'

const MIB = 1024 * 1024

const message: OutgoingMessage = {
  mode: 'new',
  to: [{ name: 'Bea', address: 'bea@elsewhere.example' }],
  cc: [{ address: 'cem@elsewhere.example' }],
  subject: 'Offer',
  bodyText: 'As promised.',
  body: { ownHtml: '<div>As promised.</div>', html: '<div>As promised.</div><p>quote</p>', text: 'As promised.' },
  attemptId: 'attempt-1',
}

test('a new message leaves with its files, the large one in pieces', async () => {
  const { graph, mailbox, source } = await connectedSource()
  const files = [2_999_999, 3_000_000, 7 * MIB].map((size, index) => Buffer.alloc(size, `file ${index} `))
  const attachments = files.map((content, index) => ({
    filename: `${index}.bin`,
    mimeType: 'text/plain; x=1',
    content,
  }))
  const result = await source.send({ ...message, attachments })

  const [sent, ...more] = mailbox.deliveries
  expect(more).toEqual([])
  expect(result).toEqual({ status: 'sent', remoteMessageId: sent.id })
  expect(sent).toMatchObject({
    subject: 'Offer',
    body: { contentType: 'html', content: message.body?.html },
    toRecipients: [{ emailAddress: { name: 'Bea', address: 'bea@elsewhere.example' } }],
    ccRecipients: [{ emailAddress: { address: 'cem@elsewhere.example' } }],
  })
  const received = mailbox.attachments(sent.id)
  expect(received.map(({ name, contentType }) => [name, contentType])).toEqual(
    attachments.map(({ filename }) => [filename, 'text/plain']),
  )
  expect(received.every(({ content }, index) => content?.equals(files[index]))).toBe(true)
  const chunks = graph.requests.filter(({ method }) => method === 'PUT').map(({ headers }) => headers['content-range'])
  expect(chunks).toEqual([
    'bytes 0-2999999/3000000',
    'bytes 0-3276799/7340032',
    'bytes 3276800-6553599/7340032',
    'bytes 6553600-7340031/7340032',
  ])
})

test('without a built body the plain text is sent', async () => {
  const { mailbox, source } = await connectedSource()
  await source.send({ ...message, body: undefined })
  expect(mailbox.deliveries[0].body).toEqual({ contentType: 'text', content: 'As promised.' })
})

test.each([
  ['createReply', { mode: 'reply' }],
  ['createReply', { mode: 'nudge' }],
  ['createReplyAll', { mode: 'reply_all' }],
  ['createReply', { mode: 'reply_all', body: undefined }],
  ['createForward', { mode: 'forward' }],
] as const)('the draft comes from %s for %o', async (endpoint, answer) => {
  const { graph, mailbox, source } = await connectedSource()
  const original = mailbox.add({ subject: 'Question', html: '<p>How much?</p>', conversationId: 'c1' })
  await source.send({ ...message, ...answer, replyToMessageId: original })
  expect(graph.requests[0].path.split('/').at(-1)).toBe(endpoint)
  const [sent] = mailbox.deliveries
  expect(sent).toMatchObject({ conversationId: 'c1', subject: 'Offer' })
  expect(sent.toRecipients).toHaveLength(1)
  if (!('body' in answer)) expect(sent.body.content).toMatch(/<body><div>As promised\.<\/div><hr>.*How much\?/s)
})

test.each([
  ['an empty draft', { contentType: 'html', content: '' }, '<div>As promised.</div><p>quote</p>'],
  ['no body tag', { contentType: 'html', content: '<p>Old</p>' }, '<div>As promised.</div><p>Old</p>'],
  [
    'plain text',
    { contentType: 'text', content: 'a < b\r\n  c' },
    '<div>As promised.</div><div style="white-space:pre-wrap">a &lt; b<br>  c</div>',
  ],
  [
    'a body tag that is only quoted',
    { contentType: 'html', content: '<html><head><!-- <body> --></head><body class="x">Old</body></html>' },
    '<html><head><!-- <body> --></head><body class="x"><div>As promised.</div>Old</body></html>',
  ],
])('a reply whose draft has %s keeps what Outlook wrote', async (_, body, sent) => {
  const { mailbox, source } = await connectedSource()
  mailbox.quote = () => body
  await source.send({ ...message, mode: 'reply', replyToMessageId: mailbox.add({}) })
  expect(mailbox.deliveries[0].body.content).toBe(sent)
})

test('a forward takes along the files of the message, not those of the original', async () => {
  const { mailbox, source } = await connectedSource()
  const original = mailbox.add({
    html: '<img src="cid:logo">',
    attachments: [
      { name: 'contract.pdf', content: 'secret' },
      { name: 'logo.png', content: 'logo', contentId: 'logo' },
    ],
  })
  const forwarded = async (attachments: OutgoingMessage['attachments']) => {
    const { remoteMessageId } = await source.send({
      ...message,
      mode: 'forward',
      replyToMessageId: original,
      attachments,
    })
    return mailbox.attachments(remoteMessageId).map(({ name }) => name)
  }
  expect(await forwarded([])).toEqual(['logo.png'])
  expect(await forwarded([{ filename: 'contract.pdf', content: Buffer.from('secret') }])).toEqual([
    'logo.png',
    'contract.pdf',
  ])
})

test('an answer to a mail that is gone was not sent', async () => {
  const { graph, source } = await connectedSource()
  const failure = await source.send({ ...message, replyToMessageId: 'gone' }).catch((error) => error)
  expect(failure).toBeInstanceOf(NotSentError)
  expect(failure.status).toBe(404)
  expect(graph.requests).toHaveLength(1)
})

test('a sent message is found by its attempt, under whatever name and whenever it is filed', async () => {
  const { graph, mailbox, source, clock } = await connectedSource()
  const original = mailbox.add({})
  const reply = await source.send({ ...message, mode: 'reply', replyToMessageId: original, attemptId: "it's 1" })
  expect(await source.findSentAttempt("it's 1")).toEqual({ ...reply, isFiled: true })
  expect(await source.findSentAttempt('attempt-3')).toBeNull()

  mailbox.habits.filesSentMailLater = true
  await source.send({ ...message, attemptId: 'attempt-2' })
  expect(await source.findSentAttempt('attempt-2')).toBeNull()
  await new Promise<void>((resume) => clock.after(60_000, resume))
  const filed = await source.findSentAttempt('attempt-2')
  expect(mailbox.in('sentitems').map(({ id }) => id)).toContain(filed?.remoteMessageId)

  graph.fault = ({ path }) => (path.includes('filter') ? { status: 400 } : null)
  await expect(source.findSentAttempt("it's 1")).rejects.toThrow(
    'Outlook would not search Sent Items for this send. Check Sent Items yourself before retrying.',
  )
})

describe('after a send without an answer', () => {
  const HOUR_MS = 60 * 60_000

  async function sendInDoubt(fault: Fault, habits: Partial<DisputedHabits> = {}) {
    const connected = await connectedSource()
    const { graph, mailbox, source } = connected
    Object.assign(mailbox.habits, habits)
    let remoteDraft: string | undefined
    const send = (more: Partial<OutgoingMessage> = {}) =>
      source.send({ ...message, remoteDraft, ...more }, (draft) => {
        remoteDraft = draft ?? undefined
      })
    graph.fault = ({ path }) => (path.endsWith('/send') ? fault : null)
    await expect(send()).rejects.toThrow()
    graph.fault = () => null
    return { ...connected, send }
  }

  test('a retry delivers nothing again, also where Outlook would and Sent Items can’t be searched', async () => {
    const { graph, mailbox, send } = await sendInDoubt('answer lost', { sendsSentMailAgain: true })
    graph.fault = ({ path }) => (path.includes('filter') ? { status: 400 } : null)
    expect(await send()).toMatchObject({ status: 'sent', remoteMessageId: mailbox.in('sentitems')[0].id })
    expect(mailbox.deliveries).toHaveLength(1)
  })

  test('a mail that was changed leaves in place of the draft, and none stays in Outlook', async () => {
    const { mailbox, send } = await sendInDoubt('no answer')
    await send({ attemptId: 'attempt-2', subject: 'Better offer' })
    expect(mailbox.deliveries.map(({ subject }) => subject)).toEqual(['Better offer'])
    expect(mailbox.in('drafts')).toEqual([])
  })

  test('a mail that was changed doesn’t follow the one that is still on its way to Sent Items', async () => {
    const { mailbox, send } = await sendInDoubt('answer lost', { filesSentMailLater: true })
    const changed = { attemptId: 'attempt-2' }
    await expect(send(changed)).rejects.toThrow('An earlier try of this message is no longer among the drafts')
    expect(mailbox.deliveries).toHaveLength(1)
    await send(changed) // the user now knows
    expect(mailbox.deliveries).toHaveLength(2)
  })

  test('a draft that the user has thrown away in Outlook has not left', async () => {
    const { mailbox, send } = await sendInDoubt('no answer')
    mailbox.move(mailbox.in('drafts')[0].id, 'deleteditems')
    expect(await send()).not.toHaveProperty('earlierAttemptId')
    expect(mailbox.deliveries).toHaveLength(1)
  })

  test('a retry whose draft is gone sends another only when Sent Items would long have shown the mail', async () => {
    const { graph, mailbox, send } = await sendInDoubt('no answer')
    mailbox.remove(mailbox.in('drafts')[0].id)
    graph.fault = ({ path }) => (path.includes('filter') ? { status: 400 } : null)
    await expect(send()).rejects.toThrow('it has probably left')
    vi.setSystemTime(Date.now() + 2 * HOUR_MS)
    await send().finally(() => vi.useRealTimers())
    expect(mailbox.deliveries).toHaveLength(1)
  })

  test('the latest try counts for how long that takes', async () => {
    const { graph, mailbox, send } = await sendInDoubt('no answer', { filesSentMailLater: true })
    vi.setSystemTime(Date.now() + 2 * HOUR_MS)
    graph.fault = ({ path }) => (path.endsWith('/send') ? 'answer lost' : null)
    await expect(send()).rejects.toThrow()
    graph.fault = () => null
    await expect(send().finally(() => vi.useRealTimers())).rejects.toThrow('it has probably left')
    expect(mailbox.deliveries).toHaveLength(1)
  })

  test('a refused draft that is deleted counts for nothing', async () => {
    const { mailbox, send } = await sendInDoubt({ status: 400 })
    for (const { id } of mailbox.in('deleteditems')) mailbox.remove(id)
    expect(await send({ attemptId: 'attempt-2' })).not.toHaveProperty('earlierAttemptId')
    expect(mailbox.deliveries).toHaveLength(1)
  })
})

test.each<Fault>(['no answer', 'answer lost', { status: 400 }, { status: 503 }])(
  'with the fault %o at any request, nothing is sent twice and nobody is told wrong',
  async (fault) => {
    const attachments = [{ filename: 'large.bin', content: new Uint8Array(4 * MIB) }]
    const outcomes: string[] = []
    for (let request = 1; request <= 8; request++) {
      const { graph, mailbox, source } = await connectedSource()
      const original = mailbox.add({ attachments: [{ name: 'old.txt', content: 'old' }] })
      graph.fault = ({ number }) => (number === request ? fault : null)
      const forward: OutgoingMessage = { ...message, mode: 'forward', replyToMessageId: original, attachments }
      const outcome = await source.send(forward).then(() => 'sent', outcomeOf)
      outcomes.push(outcome)

      const delivered = mailbox.deliveries.length
      expect(delivered).toBeLessThanOrEqual(1)
      if (outcome !== 'uncertain') expect(delivered).toBe(outcome === 'sent' ? 1 : 0)
      expect((await source.findSentAttempt('attempt-1')) !== null).toBe(delivered === 1)
      // The draft of a failed try goes, unless nobody knows its id, or whether it was sent.
      const isUnnamed = request === 1 && fault === 'answer lost'
      const isInDoubt = outcome === 'uncertain' && delivered === 0
      expect(mailbox.in('drafts')).toHaveLength(isUnnamed || isInDoubt ? 1 : 0)
    }
    const delivery = typeof fault === 'object' && fault.status === 400 ? 'refused' : 'uncertain'
    expect(outcomes.at(-1)).toBe(delivery) // the eighth request delivers
  },
)

/** As the send timer reads a failure. */
function outcomeOf(error: unknown): string {
  if (error instanceof NotSentError) return 'not sent'
  return error instanceof GraphError && error.status < 500 && error.status !== 408 ? 'refused' : 'uncertain'
}
