/*
 * Takes drafts through their whole life in `ComposeRepo`, from the first words to sent, discarded
 * or in doubt, against a real schema in memory. The helpers build on one another: a draft is
 * created, queued, claimed and then settled, and the later steps need the earlier ones. A change
 * raises the revision, so the tests hand on the revision that the last call returned. What a draft
 * is lives in the database and not in the repo object, which is why a second repo on the same
 * database can play the part of a restarted app.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type Db, openStore } from '../../db/store.ts'
import { CLOSED_BEFORE_SENT, ComposeRepo, SEND_UNDO_MS } from './compose.ts'
import { MAX_COMPOSE_ATTACHMENT_BYTES } from './compose-attachments.ts'
import type { ComposeDraft, ComposeState } from './compose-draft.ts'

let db: Db
let compose: ComposeRepo

// A fresh database for each test keeps revisions and counts predictable. The account and the
// thread come first because the drafts and messages below refer to them.
beforeEach(() => {
  db = openStore({ file: ':memory:' })
  db.exec(`
    INSERT INTO account (id, email, connected_at) VALUES ('a', 'me@example.com', '');
    INSERT INTO thread (id, account_id, subject) VALUES ('t', 'a', 'Offer');
  `)
  compose = new ComposeRepo(db)
})

const ana = { name: 'Ana', address: 'ana@example.com' }
/**
 * Its content is 9 bytes long, a number that the test of the size limit counts on.
 */
const offer = { filename: 'offer.pdf', content: Buffer.from('the offer') }

/**
 * `more` is spread last and so wins over the defaults, even with `threadId: undefined`, which
 * makes a draft without a thread. A new draft starts at revision 1, which many tests pass as a
 * plain number.
 */
const newDraft = (more = {}) =>
  compose.create({ accountId: 'a', mode: 'reply', threadId: 't', to: [ana], bodyText: 'Yes, gladly.', ...more })

/**
 * The caller picks the id, so a test can import the same draft twice. The fixed dates in 2020 make
 * these drafts older than anything that a test changes itself.
 */
const agentDraft = (id: string, more = {}) =>
  compose.importLegacy({
    id,
    accountId: 'a',
    threadId: 't',
    mode: 'reply',
    origin: 'drafter',
    to: [ana],
    bodyText: `Reply ${id}`,
    createdAt: '2020-07-01T10:00:00.000Z',
    updatedAt: '2020-07-01T10:00:00.000Z',
    ...more,
  })

/** Gives the draft to the provider. */
function startSending(draft: ComposeDraft): ComposeDraft {
  compose.queueSend(draft.id, draft.revision)
  // The clock is read after queueing, so this moment is not before the end of the time to undo,
  // and no test has to wait for it.
  return compose.claimSend(draft.id, Date.now() + SEND_UNDO_MS)
}

/** A new draft that went the usual way into its state. */
function draftIn(state: ComposeState): ComposeDraft {
  // The states are reached through the repo's own calls and not by writing the column, so that
  // revision, attempt id and last error fit the state as well.
  const draft = newDraft()
  switch (state) {
    case 'editing':
      return draft
    case 'queued':
      return compose.queueSend(draft.id, draft.revision)
    case 'discarded':
      return compose.discard(draft.id)
    case 'sending':
      return startSending(draft)
    case 'sent':
      return compose.markSent(draft.id, startSending(draft).sendAttemptId)
    case 'send_unknown':
      startSending(draft)
      // The `true` says that the mail may have left all the same, which leads to `send_unknown`.
      return compose.markSendFailed(draft.id, 'The connection broke.', true)
  }
}

test('a draft is sent once, when the time to undo is over', () => {
  const { id, revision } = newDraft()
  const queuedAt = Date.parse('2026-07-01T10:00:00Z')
  expect(compose.queueSend(id, revision, queuedAt)).toMatchObject({
    state: 'queued',
    revision: revision + 1,
    sendNotBefore: new Date(queuedAt + SEND_UNDO_MS).toISOString(),
  })
  // The limit is exact: one millisecond before `sendNotBefore` the claim is refused, and at that
  // very moment it succeeds.
  expect(() => compose.claimSend(id, queuedAt + SEND_UNDO_MS - 1)).toThrow('That draft is not ready to send.')
  const claimed = compose.claimSend(id, queuedAt + SEND_UNDO_MS)
  expect(claimed).toMatchObject({
    state: 'sending',
    sendNotBefore: null,
    sendAttemptId: expect.stringMatching(/^.{36}$/),
  })
  expect(() => compose.claimSend(id, queuedAt + 2 * SEND_UNDO_MS)).toThrow('That draft is not ready to send.')

  const sent = compose.markSent(id, claimed.sendAttemptId, 'remote-1')
  expect(sent).toMatchObject({ state: 'sent', providerMessageId: 'remote-1', sentAt: expect.any(String) })
  // A failure that is reported after success must not reopen the draft, or the user could send the
  // same mail twice.
  expect(compose.markSendFailed(id, 'Too late', true)).toEqual(sent)
  expect(compose.live()).toEqual([])
})

test('a restart calls off what had not begun, and asks the user about what had', () => {
  const queued = draftIn('queued')
  const sending = draftIn('sending')

  compose = new ComposeRepo(db)
  // Both drafts are changed, yet the result is 1, so it can't be read as the number of drafts
  // touched.
  expect(compose.recoverInterrupted()).toBe(1)
  expect(compose.byId(queued.id)).toMatchObject({
    state: 'editing',
    sendNotBefore: null,
    revision: queued.revision + 1,
  })
  expect(compose.byId(sending.id)).toMatchObject({
    state: 'send_unknown',
    sendAttemptId: sending.sendAttemptId,
    lastError: 'The app closed after delivery began. Check Sent before retrying.',
    revision: sending.revision + 1,
  })
  // The attempt id outlives the restart, so the mail can still be recognised as sent afterwards.
  expect(compose.markSent(sending.id, sending.sendAttemptId).state).toBe('sent')
})

test('a retry goes on as the attempt that is in doubt, unless the mail was changed', () => {
  const unknown = draftIn('send_unknown')
  // The unchanged mail keeps its attempt id over the retry. Proof that the first try arrived
  // therefore settles the retry too, while the id of some other attempt leaves the draft in
  // `sending`.
  expect(startSending(unknown).sendAttemptId).toBe(unknown.sendAttemptId)
  expect(compose.markSent(unknown.id, 'another attempt').state).toBe('sending')
  expect(compose.markSent(unknown.id, unknown.sendAttemptId)).toMatchObject({ state: 'sent', lastError: null })

  const { id, revision, sendAttemptId } = draftIn('send_unknown')
  // A new text makes it another mail with an attempt id of its own. Proof of the old attempt must
  // then not mark the new text as sent.
  const changed = startSending(compose.save(id, revision, { bodyText: 'Eleven.' }))
  expect(compose.markSent(id, sendAttemptId)).toEqual(changed)
})

const STAYED = 'The connection broke. The last retry did not leave.'

// Each row names what stops the retry, the error that must remain, and the steps, which start from
// a draft in `send_unknown`. A stopped retry says nothing about the earlier try, so none of them
// may lead back to `editing`.
test.each<[string, string, (doubtful: ComposeDraft) => unknown]>([
  [
    'Undo',
    STAYED,
    ({ id, revision }) => {
      compose.queueSend(id, revision)
      compose.cancelQueued(id)
    },
  ],
  [
    'the last window that closes',
    STAYED,
    ({ id, revision }) => {
      compose.queueSend(id, revision)
      compose.cancelQueued(id, CLOSED_BEFORE_SENT)
    },
  ],
  [
    'a restart',
    STAYED,
    ({ id, revision }) => {
      compose.queueSend(id, revision)
      compose.recoverInterrupted()
    },
  ],
  [
    'a refusal',
    'The connection broke. The last retry did not leave: Mailbox full',
    (doubtful) => {
      startSending(doubtful)
      // The `false` says that this try did not leave. The draft from before the retry goes along
      // as the last argument, and the outcome is its doubt with the new reason added.
      compose.markSendFailed(doubtful.id, 'Mailbox full', false, doubtful)
    },
  ],
])('%s keeps a retry here, and the earlier try stays in doubt', (_, lastError, stop) => {
  const { id, sendAttemptId } = draftIn('send_unknown')
  // The second round starts with an error that already tells of a retry that did not leave. The
  // same text is expected again, so the note must not pile up with each retry.
  for (const _try of [1, 2]) {
    stop(compose.mustById(id))
    expect(compose.byId(id)).toMatchObject({ state: 'send_unknown', sendAttemptId, lastError, sendNotBefore: null })
  }
  expect(compose.markSent(id, sendAttemptId).state).toBe('sent')
})

test.each<
  [ComposeState, { cancelled: ComposeState; discarded: ComposeState | string; changed: ComposeState | string }]
>([
  ['editing', { cancelled: 'editing', discarded: 'discarded', changed: 'editing' }],
  ['queued', { cancelled: 'editing', discarded: 'discarded', changed: 'editing' }],
  [
    'sending',
    {
      cancelled: 'sending',
      discarded: 'This draft is currently being sent.',
      changed: 'This draft is currently being sent.',
    },
  ],
  ['send_unknown', { cancelled: 'send_unknown', discarded: 'discarded', changed: 'editing' }],
  [
    'sent',
    {
      cancelled: 'sent',
      discarded: 'A sent message cannot be discarded.',
      changed: 'That draft can no longer be edited.',
    },
  ],
  ['discarded', { cancelled: 'discarded', discarded: 'discarded', changed: 'That draft can no longer be edited.' }],
])('undo, discard and a change of a draft that is %s', (state, expected) => {
  // Each action gets a new draft in the state under test, because the one before may have changed
  // its own. A refusal comes back as its message, after a check that it left the draft exactly as
  // it was.
  const outcome = (act: (draft: ComposeDraft) => ComposeDraft) => {
    const draft = draftIn(state)
    try {
      return act(draft).state
    } catch (refusal) {
      expect(compose.byId(draft.id)).toEqual(draft)
      return (refusal as Error).message
    }
  }
  expect({
    cancelled: outcome(({ id }) => compose.cancelQueued(id)),
    discarded: outcome(({ id }) => compose.discard(id)),
    changed: outcome(({ id, revision }) => compose.save(id, revision, { subject: 'Changed' })),
  }).toEqual(expected)
})

test('a window that shows an older revision can neither overwrite nor send the newer one', () => {
  const { id, revision } = newDraft()
  const saved = compose.save(id, revision, { bodyText: 'Yes, on Friday.' })
  expect(saved.revision).toBe(revision + 1)

  const stale = 'This draft changed in another window.'
  expect(() => compose.save(id, revision, { bodyText: 'No.' })).toThrow(`${stale} Reload it before editing.`)
  expect(() => compose.queueSend(id, revision)).toThrow(`${stale} Reload it before sending.`)
  expect(() => compose.addAttachments(id, revision, [offer])).toThrow(`${stale} Reload it before adding attachments.`)
  // An `Error` object is compared by its whole message, a plain string only as a part of it. So
  // these two refusals are shown to end without advice to reload.
  expect(() => compose.removeAttachment(id, 'any', revision)).toThrow(new Error(stale))
  expect(() => compose.removeForwardedAttachments(id, revision)).toThrow(new Error(stale))
  expect(compose.byId(id)).toEqual(saved)
})

test('the refusal that a window can act on comes first', () => {
  const queued = draftIn('queued')
  // The queued draft is at revision 2, so 1 is out of date and the state is wrong as well. The
  // window hears of the revision first, since it can reload.
  expect(() => compose.queueSend(queued.id, 1)).toThrow('Reload it before sending.')
  expect(() => compose.queueSend(queued.id, queued.revision)).toThrow(
    'Only an editable or deliberately retried draft can be sent.',
  )
  expect(() => compose.addAttachments(queued.id, 1, [offer])).toThrow('Reload it before adding attachments.')
  expect(() => compose.addAttachments(queued.id, queued.revision, [offer])).toThrow(
    'Attachments can only be changed while editing.',
  )
  expect(() => compose.save(draftIn('sending').id, 1, {})).toThrow('Reload it before editing.')
  // Revision 1 is out of date here too, but a reload would not make a sent draft editable, so the
  // state is named instead.
  expect(() => compose.save(draftIn('sent').id, 1, {})).toThrow('That draft can no longer be edited.')
  for (const act of [compose.cancelQueued, compose.claimSend, compose.discard, compose.mustById]) {
    expect(() => act.call(compose, 'nothing')).toThrow('That draft no longer exists.')
  }
})

test('a write that another process overtook is refused', () => {
  const editing = newDraft()
  const queued = draftIn('queued')
  // `raise(IGNORE)` skips the update of the row without an error, so the statement changes no
  // rows. To the repo this looks as if another process had changed the draft between its read and
  // its write.
  db.exec('CREATE TEMP TRIGGER overtaken BEFORE UPDATE ON compose_draft BEGIN SELECT raise(IGNORE); END')
  expect(() => compose.save(editing.id, 1, { subject: 'Changed' })).toThrow('Reload it before editing.')
  expect(() => compose.queueSend(editing.id, 1)).toThrow('Reload it before sending.')
  expect(() => compose.claimSend(queued.id, Date.now() + SEND_UNDO_MS)).toThrow('That draft is already being handled.')
  expect(() => compose.addAttachments(editing.id, 1, [offer])).toThrow('This draft changed in another window.')
  // The trigger guards `compose_draft` alone and would let a file into `compose_attachment`.
  // Equality covers the attachments, so it also shows that the refused call left no file behind.
  expect(compose.byId(editing.id)).toEqual(editing)
})

test('a save that changes nothing leaves a send on its way, and one that does calls it off', () => {
  const queued = draftIn('queued')
  // Trimming and dropping the repetition leaves just Ana, and an empty subject is what the draft
  // has. Compared after this cleaning, nothing differs, so state and revision stay.
  const same = { to: [{ name: ' Ana', address: 'ana@example.com ' }, ana], bodyText: queued.bodyText, subject: '' }
  expect(compose.save(queued.id, queued.revision, same)).toEqual(queued)

  const saved = compose.save(queued.id, queued.revision, { to: [] })
  expect(saved).toMatchObject({
    state: 'editing',
    sendNotBefore: null,
    revised: true,
    to: [],
    bodyText: queued.bodyText,
  })
  // An empty text is a value to store, not a field left out. The same held for the empty list of
  // recipients above.
  const emptied = compose.save(queued.id, saved.revision, { to: queued.to, bodyText: '' })
  expect(emptied).toMatchObject({ to: queued.to, bodyText: '', revised: true })
})

test('a draft tells what it lacks before it is queued', () => {
  const refusal = (content: object) => {
    const { id, revision } = newDraft(content)
    try {
      return compose.queueSend(id, revision).state
    } catch (error) {
      return (error as Error).message
    }
  }
  const bad = (...addresses: string[]) => addresses.map((address) => ({ address }))
  expect(
    refusal({ to: bad('a', 'b', 'c'), cc: bad('a', 'd', 'ana@example.com'), bcc: [...bad('e', 'f'), { name: 'Ben' }] }),
  ).toBe('Invalid address: a, b, c, d, e, and 2 more')
  expect(refusal({ to: [{ name: 'Ben' }] })).toBe('Invalid address: Ben (no address)')
  expect(refusal({ to: [], bodyText: '' })).toBe('Add at least one recipient before sending.')
  expect(refusal({ bodyText: ' \n' })).toBe('Write a message or add an attachment before sending.')
  expect(refusal({ to: [], bcc: [ana] })).toBe('queued')

  const { id, revision } = newDraft({ bodyText: '' })
  // The inner call runs first and raises the revision, so its result has to be used and not the
  // `revision` from creation. A file makes up for the empty text.
  expect(compose.queueSend(id, compose.addAttachments(id, revision, [offer]).revision).state).toBe('queued')
})

test('attachments fill a draft to the last byte and no further', () => {
  const { id } = newDraft()
  // With the 9 bytes of the offer this comes to exactly the limit, which is still allowed.
  const most = { filename: 'film.mp4', mimeType: 'video/mp4', content: Buffer.alloc(MAX_COMPOSE_ATTACHMENT_BYTES - 9) }
  const full = compose.addAttachments(id, 1, [most, offer])
  expect(full).toMatchObject({ revised: true, revision: 2 })
  expect(full.attachments).toMatchObject([
    { filename: 'film.mp4', mimeType: 'video/mp4', position: 0, source: 'local', ready: true },
    { filename: 'offer.pdf', mimeType: null, position: 1, sizeBytes: 9 },
  ])
  const more = [
    { filename: 'empty', content: Buffer.alloc(0) },
    { filename: 'one', content: Buffer.alloc(1) },
  ]
  expect(() => compose.addAttachments(id, 2, more)).toThrow('Attachments may total at most 20 MiB per draft.')
  // Two empty files fit into a full draft, so it is the line break in the second name that is
  // refused. The first file, though valid, must not be stored either.
  expect(() => compose.addAttachments(id, 2, [more[0], { ...more[0], filename: 'a\nb' }])).toThrow(
    'Attachment filenames must be valid.',
  )
  expect(compose.byId(id)).toEqual(full)
})

test('only attachments of this draft can be removed, and forwarded ones all together', () => {
  const other = compose.addAttachments(newDraft().id, 1, [offer])
  const { id } = newDraft()
  compose.addAttachments(id, 1, [offer, { ...offer, source: 'forwarded' }, { ...offer, source: 'forwarded' }])
  compose.removeAttachment(id, other.attachments[0].id, 2)
  expect(compose.byId(other.id)).toEqual(other)

  // The removal above found nothing in this draft but still raised its revision, hence 3. Removing
  // forwarded files when there are none does not, so the next two calls both name 4.
  const own = compose.removeForwardedAttachments(id, 3)
  expect(own.attachments).toMatchObject([{ source: 'local' }])
  expect(compose.removeForwardedAttachments(id, 4)).toEqual(own)
  expect(compose.removeAttachment(id, own.attachments[0].id, 4).attachments).toEqual([])
})

test('an attachment goes out as it was added or not at all', () => {
  const { id, attachments } = compose.addAttachments(newDraft().id, 1, [offer])
  expect(compose.attachmentContent(id, attachments[0].id)).toEqual(offer.content)
  expect(compose.attachmentContent('another draft', attachments[0].id)).toBeNull()

  // The bytes change behind the repo's back while the stored hash stays. The file still counts as
  // ready, so only the comparison of hashes can stop the send; without bytes, as below, it is the
  // readiness check.
  db.prepare('UPDATE compose_attachment SET content = ?').run(Buffer.from('the ofer'))
  expect(() => compose.queueSend(id, 2)).toThrow(
    'An attachment failed its integrity check. Remove it and add it again.',
  )
  db.exec('UPDATE compose_attachment SET content = NULL')
  expect(() => compose.queueSend(id, 2)).toThrow('One or more attachments are not ready.')
})

test('the bytes of a sent attachment stay until the mailbox has the mail', () => {
  const draft = compose.addAttachments(newDraft().id, 1, [offer, offer])
  // The `false` keeps the bytes after the send. Without it `markSent` drops them at once, as the
  // test of discarded drafts shows.
  compose.markSent(draft.id, startSending(draft).sendAttemptId, 'remote-1', false)
  expect(compose.purgeHydratedSentAttachments()).toBe(0)
  expect(compose.mustById(draft.id).attachments).toMatchObject([{ ready: true }, { ready: true }])

  // The message has no subject, date or file that fits the draft, so the remote id is the one
  // thing that can connect them. The result of 2 counts attachments, not drafts.
  db.exec(`
    INSERT INTO message (id, thread_id, account_id, received_at, ingested_at) VALUES ('m', 't', 'a', '', '');
    INSERT INTO provider_message_identity (message_id, account_id, remote_id, discovered_at)
      VALUES ('m', 'a', 'remote-1', '');
  `)
  expect(compose.purgeHydratedSentAttachments()).toBe(2)
  expect(compose.purgeHydratedSentAttachments()).toBe(0)
  expect(compose.mustById(draft.id).attachments).toMatchObject([{ ready: false }, { ready: false }])
})

test('the mailbox may keep a sent mail under another id', () => {
  const draft = compose.addAttachments(newDraft({ subject: 'Offer' }).id, 1, [offer])
  const { sentAt } = compose.markSent(draft.id, startSending(draft).sendAttemptId, 'remote-1', false)
  const arrive = db.prepare(`
    INSERT INTO message (id, thread_id, account_id, subject, is_from_me, received_at, ingested_at)
    VALUES (?, 't', 'a', ?, 1, ?, '')
  `)
  const attach = db.prepare(`
    INSERT INTO message_attachment (id, message_id, provider_attachment_id, filename) VALUES (?, ?, '1', ?)
  `)
  const old = '2020-01-01T09:00:00Z'
  // No identity is stored for these messages, so only the search through the user's own mail can
  // find them. The first three rows each differ from the draft in one point: subject, time or
  // filename. Received mail is looked for within about 12 hours of sending: for 10:30 on 1 July,
  // from 22:00 the day before up to 22:00 that day.
  for (const [id, subject, receivedAt, filename, purged] of [
    ['other mail', 'Invoice', sentAt, offer.filename, 0],
    ['other day', 'Offer', old, offer.filename, 0],
    ['other file', 'Offer', sentAt, 'plan.pdf', 0],
    ['sent mail', 'Offer', sentAt, offer.filename, 1],
  ] as const) {
    arrive.run(id, subject, receivedAt)
    attach.run(id, id, filename)
    expect(compose.purgeHydratedSentAttachments(), id).toBe(purged)
  }
})

test('a discarded draft, and one whose mail was seen in Sent, keep no bytes', () => {
  const [discarded, sent] = [newDraft(), newDraft()].map(({ id }) => compose.addAttachments(id, 1, [offer]))
  compose.discard(discarded.id)
  compose.markSent(sent.id, startSending(sent).sendAttemptId, 'remote-1')
  for (const { id, attachments } of [discarded, sent]) {
    // The entry keeps its name, size and hash, so the draft can still show what it had. Only
    // `ready` changes.
    expect(compose.byId(id)?.attachments).toEqual([{ ...attachments[0], ready: false }])
    expect(compose.attachmentContent(id, attachments[0].id)).toBeNull()
  }
})

test("an agent's newer draft replaces its older one, but never the user's own words", () => {
  const nudge = agentDraft('nudge', { mode: 'nudge', origin: 'chaser' })
  agentDraft('first')
  agentDraft('second')
  expect(compose.byId('first')?.state).toBe('discarded')

  const mine = compose.save('second', 1, { bodyText: 'My own words' })
  // The save marked "second" as revised, so this import leaves it alone and both stay live.
  // Importing "second" again returns the user's version and ignores the new text.
  const third = agentDraft('third')
  expect(third).toMatchObject({ state: 'editing', revised: false, revision: 1 })
  expect(agentDraft('second', { bodyText: 'Again' })).toEqual(mine)
  // The user's save is the latest change. The other two share a date, and then the one made later
  // comes first. The nudge was not replaced by the replies in its thread.
  expect(compose.liveForThread('t')).toEqual([mine, third, nudge])
})

test('the drafts that changed last are listed first', () => {
  // With the clock stopped the three drafts get the same time, so their order rests on the
  // tie-break until the first is changed an hour later.
  vi.useFakeTimers({ now: new Date('2026-07-01T10:00:00Z') })
  try {
    const [first, second, third] = [newDraft(), newDraft({ threadId: undefined }), newDraft()]
    vi.setSystemTime(new Date('2026-07-01T11:00:00Z'))
    compose.save(first.id, 1, { subject: 'Changed' })
    expect(compose.live().map(({ id }) => id)).toEqual([first.id, third.id, second.id])
    // Even 0 yields one draft, the one that changed last, and not an empty list.
    expect(compose.live(0).map(({ id }) => id)).toEqual([first.id])
    expect(compose.liveForThread('t').map(({ id }) => id)).toEqual([first.id, third.id])
  } finally {
    vi.useRealTimers()
  }
})

test('drafts are counted by whose words they hold and whether they are still open', () => {
  newDraft()
  draftIn('queued')
  draftIn('sent')
  draftIn('discarded')
  agentDraft('untouched')
  const { id, revision } = agentDraft('nudge', { mode: 'nudge', origin: 'chaser' })
  compose.save(id, revision, { bodyText: 'A word of my own' })
  // Six drafts were made, and the sent and the discarded one are not live. The four others are
  // divided twice: 1 pending and 3 editing, 3 replies and 1 nudge.
  expect(compose.counts()).toEqual({ pending: 1, editing: 3, discarded: 1, live: 4, replies: 3, nudges: 1 })
})
