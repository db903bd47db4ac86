/*
 * These tests send mail through a connected source to a simulated Gmail mailbox and judge the
 * result by what the mailbox has delivered. Faults set on single requests break off a send at a
 * chosen step. The draft strings that the sender hands out on the way are collected, and a later
 * try or lookup gets one back, as it would after a restart. Most cases turn on one rule: whatever
 * the sender could or couldn't learn, a mail must not leave twice.
 */
import { NotSentError } from '@tolvane/core/mail-errors.ts'
import type { OutgoingMessage } from '@tolvane/core/mail-source.ts'
import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import type { Fault } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { headerOf } from '@tolvane/testkit/gmail/mime.ts'
import { expect, test, vi } from 'vitest'
import { GmailError } from './gmail-error.ts'

/**
 * The sender has no name here, so a name in the delivered mail must come from the mailbox's
 * settings. Without a threadId no conversation is read before the draft is made.
 */
const message: OutgoingMessage = {
  from: { address: 'ana@example.com' },
  to: [{ name: 'Beä', address: 'bea@elsewhere.example' }],
  subject: 'Offer – März',
  bodyText: 'As promised.',
  body: { ownHtml: '<div>As promised.</div>', html: '<div>As promised.</div><p>quote</p>', text: 'As promised.' },
  attemptId: 'attempt-1',
}

/** With a conversation in which the user has written before. */
async function sendingDesk() {
  const connected = await connectedSource()
  const { mailbox, source } = connected
  mailbox.add({ conversationId: 'c1', internetMessageId: '<1@elsewhere.example>', subject: 'Offer – März' })
  // An older sent mail in the conversation has to land in the draft's sentBefore. Otherwise
  // sentFrom would take it for the attempt that is looked for.
  mailbox.add({ conversationId: 'c1', folder: 'sentitems' })
  const drafts: string[] = []
  return {
    ...connected,
    /** What the sender has kept, the latest last. */
    drafts,
    reply: { ...message, subject: 'Re: Offer – März', threadId: 'c1', inReplyTo: '<1@elsewhere.example>' },
    // The sender passes null when a kept draft no longer counts. Only strings are collected, so
    // the last entry can be older than the last call.
    send: (mail: OutgoingMessage) => source.send(mail, (draft) => void (draft && drafts.push(draft))),
  }
}

test('a reply leaves whole, from the address that the user sees, and joins its conversation', async () => {
  const { mailbox, send, reply } = await sendingDesk()
  // As much as a draft can hold. Gmail takes a quarter of it within JSON.
  const content = Buffer.alloc(20 * 1024 * 1024, Buffer.from(Array.from({ length: 251 }, (_, index) => index)))
  const attachments = [{ filename: 'Übersicht.pdf', mimeType: 'application/pdf', content }]
  const result = await send({ ...reply, attachments })

  const [sent, ...more] = mailbox.deliveries
  expect(more).toEqual([])
  expect(result).toEqual({ status: 'sent', remoteMessageId: sent.id, isFiled: true })
  expect(sent.threadId).toBe('c1')
  const { headers, parts } = sent.mime
  expect(['From', 'To', 'Subject', 'In-Reply-To'].map((name) => headerOf(headers, name))).toEqual([
    'Ana Lindqvist <ana@example.com>',
    'Beä <bea@elsewhere.example>',
    'Re: Offer – März',
    '<1@elsewhere.example>',
  ])
  const [text, file] = parts
  expect(text.parts.map((part) => [part.mimeType, part.content.toString()])).toEqual([
    ['text/plain', 'As promised.'],
    ['text/html', '<div>As promised.</div><p>quote</p>'],
  ])
  // The content repeats every 251 bytes, which doesn't divide the 570,000 bytes encoded at a time.
  // A slice that was lost or out of place would therefore show up in the comparison.
  expect([file.filename, file.mimeType, file.content.equals(content)]).toEqual([
    'Übersicht.pdf',
    'application/pdf',
    true,
  ])
})

test('a mail that cannot be written was not sent', async () => {
  const { gmail, source } = await connectedSource()
  // Without a sender no name is looked up, and the headers are built before the conversation is
  // read or a draft is written. So the failure comes before the first request.
  const failure = await source.send({ ...message, from: undefined, to: [] }).catch((error) => error)
  expect(failure).toBeInstanceOf(NotSentError)
  expect(failure.message).toBe('Cannot send a message with no recipient.')
  expect(gmail.requests).toEqual([])
})

test('a reply to a conversation that was deleted still leaves', async () => {
  const { mailbox, send, reply } = await sendingDesk()
  // The draft takes its thread id from the conversation that was read, not from the message, so a
  // conversation that isn't found leaves it without one.
  await send({ ...reply, threadId: 'gone' })
  expect(mailbox.deliveries).toHaveLength(1)
})

const FAULTS: readonly Fault[] = ['no answer', 'answer lost', { status: 400 }, { status: 503 }]
const CASES = FAULTS.flatMap((fault) => [true, false].map((keepsMessageIds) => ({ fault, keepsMessageIds })))

test.each(CASES)(
  'whatever request fails, the mailbox tells what became of the mail, and a new try sends it once: %o',
  async ({ fault, keepsMessageIds }) => {
    for (const isReply of [true, false]) {
      // A reply asks Gmail for the sender's addresses, the conversation, the draft and the send; a
      // new mail skips the conversation. The fault moves along these steps.
      for (let failing = 1; failing <= 4; failing++) {
        const { gmail, mailbox, source, drafts, reply, send } = await sendingDesk()
        mailbox.keepsMessageIds = keepsMessageIds
        const mail = isReply ? reply : message
        gmail.fault = ({ number }) => (number === failing ? fault : null)
        const outcome = await send(mail).then(() => 'sent', outcomeOf)
        gmail.fault = () => null
        const { length } = mailbox.deliveries
        if (outcome === 'sent') expect(length).toBe(1)
        // An uncertain outcome allows either count, so only the lookup and the new try below can
        // settle it.
        if (outcome === 'not sent' || outcome === 'refused') expect(length).toBe(0)

        // A draft is handed out just before it is sent. If there is none, the first try failed
        // earlier and the new one starts from nothing.
        const [remoteDraft] = drafts
        if (remoteDraft) {
          const found = await source.findSentAttempt('attempt-1', remoteDraft)
          expect(found?.status).toBe(length === 1 ? 'sent' : 'not sent')
        }
        const again = outcome !== 'sent' && (await send({ ...mail, attemptId: 'attempt-2', remoteDraft }))
        expect(mailbox.deliveries).toHaveLength(1)
        if (again) {
          expect(again.remoteMessageId).toBe(mailbox.deliveries[0].id)
          // If the first try did leave, its draft is gone and the new try reports that mail under
          // the earlier attempt. If not, the same draft is rewritten and sent, with no earlier
          // attempt to name.
          expect(again.earlierAttemptId).toBe(length === 1 ? 'attempt-1' : undefined)
        }
      }
    }
  },
)

test.each([true, false])(
  'an attempt whose draft nobody kept is found where its Message-ID stayed: %s',
  async (isKept) => {
    const { mailbox, source, send } = await sendingDesk()
    mailbox.keepsMessageIds = isKept
    await send(message)
    expect(await source.findSentAttempt('attempt-1')).toEqual(
      isKept ? expect.objectContaining({ status: 'sent' }) : null,
    )
  },
)

test('a new try sends the draft as the mail is now', async () => {
  const { gmail, mailbox, drafts, reply, send } = await sendingDesk()
  gmail.fault = ({ path }) => (path === '/drafts/send' ? 'no answer' : null)
  await expect(send(reply)).rejects.toThrow('fetch failed')
  gmail.fault = () => null
  await send({ ...reply, to: [{ address: 'cem@elsewhere.example' }], remoteDraft: drafts[0] })
  expect(mailbox.deliveries.map(({ mime }) => headerOf(mime.headers, 'To'))).toEqual(['cem@elsewhere.example'])
  // The new try rewrote the kept draft instead of adding a second, and sending took it away.
  expect(mailbox.outbox.draftIds).toEqual([])
})

test('a draft that the user deleted elsewhere tells nothing, and a new try makes another once Sent would show the mail', async () => {
  const { gmail, mailbox, source, drafts, reply, send } = await sendingDesk()
  gmail.fault = ({ path }) => (path === '/drafts/send' ? 'no answer' : null)
  await expect(send(reply)).rejects.toThrow('fetch failed')
  gmail.fault = () => null
  mailbox.remove(mailbox.in('drafts')[0].id)
  expect(await source.findSentAttempt('attempt-1', drafts[0])).toBeNull()
  // The latest string is read at each call, because the first retry adds missedAt to it. Without
  // that the wait would begin anew every time.
  const retry = () => send({ ...reply, remoteDraft: drafts.at(-1) })
  await expect(retry()).rejects.toThrow('it has probably left')
  // An hour is past the five minutes after which a missing draft counts as deleted.
  vi.setSystemTime(Date.now() + 60 * 60_000)
  await retry().finally(() => vi.useRealTimers())
  expect(mailbox.deliveries).toHaveLength(1)
})

test.each([
  ['sent', 'sent'],
  ['deleted', 'uncertain'],
])('a draft that is %s elsewhere at the last moment is not made again', async (fate, outcome) => {
  const { gmail, mailbox, reply, send } = await sendingDesk()
  // The fault serves as a hook here: it changes the mailbox just before the send is handled, then
  // returns null so that the request itself runs and finds no draft.
  gmail.fault = ({ path }) => {
    const [draftId] = path === '/drafts/send' ? mailbox.outbox.draftIds : []
    if (draftId && fate === 'sent') mailbox.outbox.send(draftId)
    else if (draftId) mailbox.remove(mailbox.in('drafts')[0].id)
    return null
  }
  expect(await send(reply).then(() => 'sent', outcomeOf)).toBe(outcome)
  expect(mailbox.deliveries).toHaveLength(fate === 'sent' ? 1 : 0)
})

/** As the send timer reads a failure. */
function outcomeOf(error: unknown): string {
  if (error instanceof NotSentError) return 'not sent'
  // A 400 is a refusal, but after a 408, a 503 or a broken connection the mail may have left all
  // the same.
  return error instanceof GmailError && error.status < 500 && error.status !== 408 ? 'refused' : 'uncertain'
}
