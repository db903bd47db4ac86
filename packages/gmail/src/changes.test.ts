/*
 * Plays a mailbox that changes between sync passes against a fake Gmail, and checks what a mirror
 * holds afterwards. A typical test fills the mailbox, syncs, changes mail or plants a fault, syncs
 * again and compares the mirror with what stateOf derives from the mailbox. The mirror keeps its
 * cursor from pass to pass, so the order of changes and passes decides what is tested. A planted
 * fault stays until it is replaced, and the request log grows until a test empties it, so both
 * must be reset before a pass whose requests are counted.
 */
import type { Clock } from '@tolvane/core/clock.ts'
import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { inBackground } from '@tolvane/core/request-gate.ts'
import { connectedSource } from '@tolvane/testkit/gmail/connected-source.ts'
import type { Fault } from '@tolvane/testkit/gmail/fake-gmail.ts'
import type { FakeMailbox } from '@tolvane/testkit/gmail/fake-mailbox.ts'
import { Mirror } from '@tolvane/testkit/mirror.ts'
import { expect, test } from 'vitest'
import type { GmailMailSourceOptions } from './gmail-mail-source.ts'

/**
 * The key under which the mirror syncs and keeps its cursor. It stands for the whole account and
 * is no label: the labels to watch are in mirror.folders.
 */
const MAILBOX = '@account'

/**
 * Fills the mailbox but does not sync yet, so a test can still add mail or faults before its first
 * pass. Every fourth mail is a sent one: of 8 mails, numbers 3 and 7 go to Sent and six to the
 * Inbox.
 */
async function syncedMailbox(mails: number, options?: Partial<GmailMailSourceOptions>) {
  const connected = await connectedSource(options)
  const { mailbox, source, context } = connected
  for (let n = 0; n < mails; n++) mailbox.add({ subject: `Mail ${n}`, folder: n % 4 === 3 ? 'sentitems' : 'inbox' })
  // Reads the mirror that is declared on the next line. That works because it is called during a
  // sync, when the mirror exists; a call from the constructor would throw. It looks at the
  // messages afresh each time, so a conversation counts as known as soon as one of its mails is
  // mirrored.
  const isKnownConversation = (id: string) => [...mirror.messages.values()].some(({ threadId }) => threadId === id)
  const mirror = new Mirror(source, { ...context, isKnownConversation })
  return { ...connected, mirror }
}

/** What a mirror should hold: Inbox, Sent, and what it held before and is not thrown away. */
function stateOf(mailbox: FakeMailbox, held: ReadonlySet<string> = new Set()) {
  // Gives id, folder and read mark for each mail that should be there. An archived mail has no
  // folder: it is left out, or appears as [id, undefined, isRead] if its id is in held.
  const messages = [...mailbox.messages.values()].flatMap(({ id, labelIds }) => {
    // The order matters for a mail with both labels: it counts as Inbox.
    const folder = ['INBOX', 'SENT'].find((label) => labelIds.has(label))
    // Trash and spam win over all else, even for mail that was held or still has its Inbox or Sent
    // label.
    const isThere = (folder || held.has(id)) && !labelIds.has('TRASH') && !labelIds.has('SPAM')
    return isThere ? [[id, folder, !labelIds.has('UNREAD')]] : []
  })
  // The comparison with mirror.state() heeds order, so the mails are sorted here rather than left
  // in the order in which they were added.
  return messages.sort()
}

/**
 * Waits by the clock of the test setup, not by real time. 86,400,000 ms are one day.
 */
const days = (clock: Clock, count: number) => new Promise<void>((resume) => clock.after(count * 86_400_000, resume))

/**
 * Paths of single messages and of what lies below them, such as attachments. Lists begin with
 * "/messages?" and do not match. Repeated reads stay in the result, so a count includes retries.
 */
const readsOf = ({ requests }: { requests: readonly { path: string }[] }) =>
  requests.filter(({ path }) => path.startsWith('/messages/')).map(({ path }) => path.split('?')[0])

// Of the 110 mails 27 are sent ones, and one of these gets the Inbox label too. It must come once,
// although both labels list it.
test('a first sync lists both labels, asks for news between its pages, and a quiet pass asks once', async () => {
  const progress: number[] = []
  const { gmail, mailbox, mirror } = await syncedMailbox(110, { onProgress: ({ fetched }) => progress.push(fetched) })
  mailbox.label(mailbox.in('sentitems')[0].id, { add: ['INBOX'] })
  // The fault hook serves here to act in the middle of a pass. Once the first page of 50 is
  // mirrored it adds a mail, then replaces itself so that this happens a single time. It returns
  // null, so no request fails.
  gmail.fault = () => {
    if (mirror.messages.size === 50) mailbox.add({ id: 'meanwhile' })
    gmail.fault = mailbox.messages.has('meanwhile') ? () => null : gmail.fault
    return null
  }
  const pages = await mirror.sync(MAILBOX)
  // The 1 is the mail that arrived meanwhile: it comes right after the first page and not at the
  // end. 50 + 1 + 50 + 10 makes 111.
  expect(pages.map(({ upserts }) => upserts.length).filter((count) => count > 0)).toEqual([50, 1, 50, 10])
  expect(pages.every(({ cursor, wasFullResync, snapshot }) => cursor && !wasFullResync && !snapshot)).toBe(true)
  expect(mirror.state()).toEqual(stateOf(mailbox))
  // Progress counts the 110 listed mails one by one; the mail that came in between is not among
  // them.
  expect(progress).toEqual(Array.from({ length: 110 }, (_, index) => index + 1))

  gmail.requests.length = 0
  const quiet = await mirror.sync(MAILBOX)
  expect(quiet).toMatchObject([{ upserts: [], removed: [], wasFullResync: false }])
  expect(gmail.requests).toHaveLength(1)
})

// The line goes dead from request 100 on, when the first page of 50 is stored and the second is
// not complete. The next pass must read the other 110 and none of the first 50. The set leaves
// repeated reads out of the count.
test('a first sync that is cut off goes on where it was', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(160)
  gmail.fault = ({ number }) => (number >= 100 ? 'no answer' : null)
  await expect(mirror.sync(MAILBOX)).rejects.toThrow('fetch failed')
  expect(mirror.messages.size).toBe(50)
  gmail.fault = () => null
  gmail.requests.length = 0
  await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect(new Set(readsOf(gmail)).size).toBe(110)
})

test('on a line that cuts off one mail in twenty a first sync still comes in one pass', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(160)
  let asked = 0
  // The counter moves for message requests alone, and it counts retries too. If request 20 is cut
  // off, its retry is a later number and gets through.
  gmail.fault = ({ path }) => (path.startsWith('/messages/') && ++asked % 20 === 0 ? 'answer cut off' : null)
  await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
})

// At 6000 units a minute, 18,000 units take at least three minutes, and no request may be refused.
// At 2000 the client must run into refusals and wait as long as they say, which is why the upper
// bound is so wide.
test.each([
  ['keeps within what Gmail allows', 6000, 0],
  ['waits as long as Gmail wants where that allows less', 2000, 2],
])('a first sync of a large mailbox %s', async (_, unitsAMinute, leastRefusals) => {
  const { gmail, mailbox, mirror, clock } = await syncedMailbox(900)
  gmail.unitsAMinute = unitsAMinute
  const startedAt = clock.now().getTime()
  await inBackground(() => mirror.sync(MAILBOX))
  expect(mirror.state()).toEqual(stateOf(mailbox))
  expect(gmail.turnedAway).toBeGreaterThanOrEqual(leastRefusals)
  // The check above holds for any count when the least is 0, so this one demands that there was no
  // refusal at all.
  if (leastRefusals === 0) expect(gmail.turnedAway).toBe(0)
  // 900 mails cost 18,000 units. A refusal can name a time that is a quarter of an hour away.
  const minutes = (clock.now().getTime() - startedAt) / 60_000
  expect(minutes).toBeGreaterThan(leastRefusals === 0 ? 3 : 15)
  expect(minutes).toBeLessThan(leastRefusals === 0 ? 5 : 600)
})

/**
 * Status 200 with a web page as its body: the status alone does not show that Gmail never
 * answered.
 */
const PAGE_OF_GATEWAY: Fault = { status: 200, page: '<h1>Being checked</h1>' }

// One message fails for good while the other seven arrive. The pass still ends, and the id is
// reported once as unread, so that it can be asked for later.
test.each<Fault>([{ status: 400 }, { status: 403 }, { status: 500 }, PAGE_OF_GATEWAY])(
  'a message that is always answered with %o keeps no other mail away',
  async (refusal) => {
    const { gmail, mailbox, source, context, mirror } = await syncedMailbox(8)
    const [{ id }] = mailbox.in('inbox')
    gmail.fault = ({ path }) => (path.startsWith(`/messages/${id}`) ? refusal : null)
    const pages = await mirror.sync(MAILBOX)
    expect(mirror.messages.size).toBe(7)
    expect(source.isListing(mirror.cursors.get(MAILBOX))).toBe(false)
    expect(pages.flatMap(({ unread }) => unread ?? [])).toEqual([id])

    // Asking for the message directly must throw. An empty result would mean that the message no
    // longer exists, as the next test shows.
    await expect(source.fetchMessages([id], context)).rejects.toThrow('Gmail did not give the whole message.')
    gmail.fault = () => null
    expect(await source.fetchMessages([id], context)).toMatchObject([{ id, bodyText: 'Hello.' }])
  },
)

test('a message that could not be read and is then gone is gone', async () => {
  const { gmail, mailbox, source, context, mirror } = await syncedMailbox(1)
  const [{ id }] = mailbox.in('inbox')
  gmail.fault = ({ path }) => (path.startsWith(`/messages/${id}`) ? { status: 500 } : null)
  // The first pass may fail or not, both are fine here. The second must get through in spite of
  // the message.
  await mirror.sync(MAILBOX).catch(() => {})
  await mirror.sync(MAILBOX)
  gmail.fault = () => null
  mailbox.remove(id)
  expect(await source.fetchMessages([id], context)).toEqual([])
})

test.each<Fault>([{ status: 403 }, { status: 503 }, PAGE_OF_GATEWAY])(
  'a mail whose text is answered with %o comes without it, and gets it later',
  async (refusal) => {
    const { gmail, mailbox, source, context, mirror } = await syncedMailbox(0)
    // About 140,000 characters, long enough that the text is fetched by an attachment request of
    // its own. With a short text the fault below would never be met.
    const text = 'A long story. '.repeat(10_000).trim()
    const id = mailbox.add({ subject: 'Letter', text })
    gmail.fault = ({ path }) => (path.includes('/attachments/') ? refusal : null)
    const pages = await mirror.sync(MAILBOX)
    expect(mirror.messages.get(id)).toMatchObject({ subject: 'Letter' })
    expect(mirror.messages.get(id)?.bodyText).toBeUndefined() // an empty one would pass for read
    expect(pages.flatMap(({ unread }) => unread ?? [])).toEqual([id])
    gmail.fault = () => null
    expect(await source.fetchMessages([id], context)).toMatchObject([
      { bodyText: expect.stringContaining('A long story.') },
    ])
  },
)

// All three mails must arrive although none of their files can be read, and all three are reported
// as unread.
test.each<Fault>([{ status: 503 }, PAGE_OF_GATEWAY])(
  'files that are answered with %o hold nothing up, and are read later',
  async (refusal) => {
    const { gmail, mailbox, source, context, mirror } = await syncedMailbox(0)
    const attachments = [{ name: 'offer.txt', content: 'Ten euros. '.repeat(1000) }]
    const ids = [1, 2, 3].map(() => mailbox.add({ attachments }))
    gmail.fault = ({ path }) => (path.includes('/attachments/') ? refusal : null)
    const pages = await mirror.sync(MAILBOX)
    expect(mirror.messages.size).toBe(3)
    // Which mail is reported first does not matter, so both sides are sorted. This sorts ids in
    // place; the fetch below then takes whichever id comes first.
    expect(pages.flatMap(({ unread }) => unread ?? []).sort()).toEqual(ids.sort())
    gmail.fault = () => null
    expect(await source.fetchMessages(ids.slice(0, 1), context)).toMatchObject([
      { attachmentText: expect.stringContaining('Ten euros.') },
    ])
  },
)

// The first pass leaves a cursor even though it found nothing. The second therefore asks for the
// history and reads the new mail, where a check for an empty mirror would list both labels again.
test('an empty mailbox is listed once', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(0)
  await mirror.sync(MAILBOX)
  mailbox.add({ id: 'first' })
  gmail.requests.length = 0
  await mirror.sync(MAILBOX)
  expect(gmail.requests.map(({ path }) => path.split('?')[0])).toEqual(['/history', '/messages/first'])
})

// Nearly every kind of change falls between two passes, so that one history holds them all, with
// some mails changed twice.
test('what happens elsewhere arrives', async () => {
  const { mailbox, mirror } = await syncedMailbox(24)
  const old = mailbox.add({ folder: 'archive' })
  await mirror.sync(MAILBOX)
  // Taken before the changes: mail that is archived later must stay in the mirror because it was
  // held. The mail in old was archived from the start, so it is not in here and must stay out even
  // when it gets a label.
  const held = new Set(mirror.messages.keys())
  const [read, gone, archived, trashed, both, back, filed, spam] = mailbox.in('inbox')
  const [starred, deleted] = mailbox.in('sentitems')
  const { id: claims } = mailbox.addFolder('Claims')
  mailbox.markRead(read.id)
  mailbox.remove(gone.id)
  mailbox.move(archived.id, 'archive')
  mailbox.move(trashed.id, 'deleteditems')
  mailbox.move(spam.id, 'junkemail')
  // Ends with SENT alone, so the mail moves from one watched label to the other and must not be
  // lost on the way. The mail in back leaves the Inbox and returns, which must come to no change.
  mailbox.label(both.id, { add: ['SENT'] })
  mailbox.label(both.id, { remove: ['INBOX'] })
  mailbox.move(back.id, 'archive')
  mailbox.move(back.id, 'inbox')
  mailbox.move(filed.id, claims)
  mailbox.label(starred.id, { add: ['STARRED'] })
  mailbox.label(deleted.id, { add: ['TRASH'] })
  mailbox.label(old, { add: [claims] })
  // This mail is sent and thrown away between the same two passes, so the mirror has never seen
  // it. Once it is taken out of the trash below, it has to arrive as new.
  const regretted = mailbox.add({ folder: 'sentitems' })
  mailbox.label(regretted, { add: ['TRASH'] })
  mailbox.remove(mailbox.add({ subject: 'Gone at once' }))
  mailbox.add({ subject: 'New' })
  mailbox.add({ subject: 'New, but not in the Inbox', folder: 'archive' })
  mailbox.add({ subject: 'Not yet sent', folder: 'drafts' })
  const [page] = await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox, held))
  expect(mirror.messages.get(filed.id)?.locationIds).toEqual([claims])
  expect(mirror.messages.get(starred.id)?.locationIds).toContain('STARRED')
  // Leaving the Inbox for the archive is no removal; only the labels change.
  expect(page.removed.map(({ id }) => id)).not.toContain(archived.id)

  // What the mirror dropped must come back when it leaves the trash. One of these mails goes to
  // the archive and has neither watched label; it returns because it was held before.
  for (const id of [deleted.id, regretted]) mailbox.label(id, { remove: ['TRASH'] })
  mailbox.move(trashed.id, 'archive')
  mailbox.markRead(archived.id)
  mailbox.label(filed.id, { remove: [claims] })
  await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox, held))
  expect(mirror.messages.get(filed.id)?.locationIds).toEqual([])
})

// The first pass makes two reads, one for the mail and one for its file. After the mark is
// changed, the mail is read again but the file is not, and the attachment must still be listed.
test('a mark set elsewhere costs one read, whatever files the mail has', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(0)
  const id = mailbox.add({ attachments: [{ name: 'offer.txt', content: 'x'.repeat(5000) }] })
  await mirror.sync(MAILBOX)
  expect(readsOf(gmail)).toHaveLength(2)
  mailbox.markRead(id)
  gmail.requests.length = 0
  await mirror.sync(MAILBOX)
  expect(readsOf(gmail)).toEqual([`/messages/${id}`])
  expect(mirror.messages.get(id)).toMatchObject({ isRead: true, attachments: [{ filename: 'offer.txt' }] })
})

// The pass over the empty mailbox comes first so that the 250 mails arrive as history and not as a
// first listing.
test('a long history comes in pages, each of which the next pass need not read again', async () => {
  const { gmail, mailbox, source, mirror } = await syncedMailbox(0)
  await mirror.sync(MAILBOX)
  for (let n = 0; n < 250; n++) mailbox.add({})
  const start = gmail.requests.length
  // Counted from the present length of the log, so the line breaks in the second page of 100. The
  // first page is stored with its cursor, and the next pass brings 100 and 50.
  gmail.fault = ({ number }) => (number >= start + 150 ? 'no answer' : null)
  await expect(mirror.sync(MAILBOX)).rejects.toThrow('fetch failed')
  gmail.fault = () => null
  expect(mirror.messages.size).toBe(100)
  expect(source.isListing(mirror.cursors.get(MAILBOX))).toBe(true) // the user's own answers may be among the rest
  const pages = await mirror.sync(MAILBOX)
  expect(pages.map(({ upserts }) => upserts.length).filter((count) => count > 0)).toEqual([100, 50])
  expect(source.isListing(mirror.cursors.get(MAILBOX))).toBe(false)
})

// Of six Inbox mails one is deleted, one archived and one trashed, which leaves the 3 of the
// snapshot, beside 2 sent ones. The archived mail is missing from the snapshot as well, yet it
// must stay if it was held.
test('a forgotten history lists the mailbox again, and tells what left from what was only filed', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(8, { firstSyncLimit: 5 })
  await mirror.sync(MAILBOX)
  const held = new Set(mirror.messages.keys())
  const [gone, archived, trashed] = mailbox.in('inbox')
  mailbox.remove(gone.id)
  mailbox.move(archived.id, 'archive')
  mailbox.move(trashed.id, 'deleteditems')
  gmail.expireCursors()
  const listing = (await mirror.sync(MAILBOX)).filter(({ wasFullResync }) => wasFullResync)
  expect(listing).toMatchObject([
    {
      snapshot: [
        { folderId: 'INBOX', ids: { length: 3 } },
        { folderId: 'SENT', ids: { length: 2 } },
      ],
    },
  ])
  expect(mirror.state()).toEqual(stateOf(mailbox, held))
  // The new listing must leave a cursor that works, or each later pass would list the mailbox
  // again.
  expect((await mirror.sync(MAILBOX))[0].wasFullResync).toBe(false)
})

// All Inbox mails were marked as read elsewhere, and no history tells of it. What the mirror lacks
// is read first; the known mails are checked over this and the next two passes.
test('after a forgotten history nobody waits for mail that is known, but in the end its marks are right', async () => {
  const { gmail, mailbox, source, mirror } = await syncedMailbox(260)
  await mirror.sync(MAILBOX)
  for (const { id } of mailbox.in('inbox')) mailbox.markRead(id)
  const own = mailbox.add({ folder: 'sentitems' })
  const filed = mailbox.add({ conversationId: mailbox.in('inbox')[0]?.threadId, folder: 'archive' })
  gmail.expireCursors()
  gmail.requests.length = 0
  await mirror.sync(MAILBOX)
  expect(readsOf(gmail).slice(0, 2)).toEqual([own, filed].map((id) => `/messages/${id}`))
  // Far below the 262 mails of the mailbox: the pass must not read all known mail again before it
  // ends.
  expect(readsOf(gmail).length).toBeLessThan(150)
  expect(source.isListing(mirror.cursors.get(MAILBOX))).toBe(false)

  for (let pass = 0; pass < 2; pass++) await mirror.sync(MAILBOX)
  // The filed mail has neither watched label, so it has to be named as held. The mirror has it
  // because it belongs to a known conversation.
  expect(mirror.state()).toEqual(stateOf(mailbox, new Set([filed])))
  gmail.requests.length = 0
  await mirror.sync(MAILBOX)
  // Once the marks are right, the work is over and a quiet pass costs one request again.
  expect(gmail.requests).toHaveLength(1)
})

// Mail that was filed past the Inbox counts if its conversation has mail in the Inbox or in Sent.
// "answered by phone 1" comes because of the sent answer that follows it.
test.each<[string, { newsletters?: number; isForgotten?: boolean; isOldCursor?: boolean }]>([
  ['remembers the history', {}],
  ['remembers a long history', { newsletters: 120 }],
  ['has forgotten the history', { isForgotten: true }],
  ['has forgotten the history of an older version’s cursor', { isForgotten: true, isOldCursor: true }],
])('after days away all answers come, wherever they were filed, when Gmail %s', async (_, away) => {
  const { newsletters = 0, isForgotten, isOldCursor } = away
  const { gmail, mailbox, mirror, clock } = await syncedMailbox(0)
  const { id: projects } = mailbox.addFolder('Projects')
  const add = (conversationId: string, number: number, folder: string) =>
    mailbox.add({ id: `${conversationId} ${number}`, conversationId, folder })
  // Filed 40 days before the first mail of this conversation reaches the Inbox. It is the one
  // filed mail of "hall" that is not expected.
  add('hall', 1, projects)
  await days(clock, 40)
  add('hall', 2, 'inbox')
  await mirror.sync(MAILBOX)

  await days(clock, 5)
  add('hall', 3, projects)
  add('answered by phone', 1, 'archive')
  add('newsletter', 1, projects)
  await days(clock, 5)
  add('new', 1, 'inbox')
  // These mails and "newsletter 1" have no mail in the Inbox or Sent beside them, so none may
  // come. With 120 of them the answers lie behind more than one page of 100 changes.
  for (let n = 0; n < newsletters; n++) mailbox.add({ folder: projects })
  add('hall', 4, 'sentitems')
  add('answered by phone', 2, 'sentitems')
  add('new', 2, projects)
  for (const folder of ['drafts', 'junkemail', 'deleteditems']) mailbox.add({ conversationId: 'hall', folder })
  if (isForgotten) gmail.expireCursors()
  // Puts the bare history id in place of the JSON that holds it, so the source must understand
  // both forms.
  if (isOldCursor) mirror.cursors.set(MAILBOX, JSON.parse(mirror.cursors.get(MAILBOX) ?? '').historyId)
  await mirror.sync(MAILBOX)
  const answers = ['hall 2', 'hall 3', 'hall 4', 'answered by phone 1', 'answered by phone 2', 'new 1', 'new 2']
  expect([...mirror.messages.keys()].sort()).toEqual(answers.sort())
})

test('a first sync that goes on after days brings the answers that were filed meanwhile', async () => {
  const { gmail, mailbox, mirror, clock } = await syncedMailbox(1)
  const [{ threadId }] = mailbox.in('inbox')
  // Without the slash at the end this stops lists as well as reads, so the first pass breaks off
  // before any mail is mirrored.
  gmail.fault = ({ path }) => (path.startsWith('/messages') ? 'no answer' : null)
  await expect(mirror.sync(MAILBOX)).rejects.toThrow('fetch failed')
  gmail.fault = () => null
  mailbox.add({ id: 'answer', conversationId: threadId, folder: 'archive' })
  await days(clock, 5)
  mailbox.add({})
  await mirror.sync(MAILBOX)
  expect(mirror.messages.has('answer')).toBe(true)
})

test('a first sync that Gmail forgets halfway still brings what was filed after mail in the Inbox', async () => {
  const { gmail, mailbox, mirror, clock } = await syncedMailbox(1)
  mailbox.add({ id: 'filed', conversationId: mailbox.in('inbox')[0]?.threadId, folder: 'archive' })
  await days(clock, 3)
  // Here the Inbox mail can be read and just the filed one fails. Its conversation is then known
  // already, and the next pass must still look for what is missing from it.
  gmail.fault = ({ path }) => (path.startsWith('/messages/filed') ? 'no answer' : null)
  await expect(mirror.sync(MAILBOX)).rejects.toThrow('fetch failed')
  gmail.fault = () => null
  gmail.expireCursors()
  await mirror.sync(MAILBOX)
  expect(mirror.messages.has('filed')).toBe(true)
})

test('what was filed after mail in the Inbox comes with a first sync, though much else was filed since', async () => {
  const { mailbox, mirror, clock } = await syncedMailbox(0, { firstSyncLimit: 5 })
  const conversations = ['hall', 'reports']
  for (const conversationId of conversations) mailbox.add({ conversationId })
  await days(clock, 1)
  mailbox.add({ id: 'answer', conversationId: 'hall', folder: 'archive' })
  await days(clock, 1)
  for (let n = 0; n < 30; n++) mailbox.add({ id: `report ${n}`, conversationId: 'reports', folder: 'archive' })
  await days(clock, 3)
  await mirror.sync(MAILBOX)
  expect(mirror.messages.has('answer')).toBe(true)
  expect(mirror.messages.has('report 29')).toBe(true)
  // The two Inbox mails, the answer and 10 of the 30 reports. The busy conversation is cut short
  // and does not crowd the answer out.
  expect(mirror.messages.size).toBe(13)
})

test('old mail that is taken out of the Inbox is not read', async () => {
  const { gmail, mailbox, mirror, clock } = await syncedMailbox(0, { firstSyncLimit: 1 })
  const ids = [1, 2, 3].map(() => mailbox.add({ conversationId: 'hall' }))
  await days(clock, 2)
  await mirror.sync(MAILBOX)
  gmail.requests.length = 0
  for (const id of ids) mailbox.move(id, 'archive')
  await mirror.sync(MAILBOX)
  // With a limit of 1 only the newest of the three is mirrored. The history names all three, and
  // all share a known conversation, but the other two merely lost a label and are not worth a
  // read.
  expect(readsOf(gmail)).toEqual([`/messages/${ids[2]}`])
})

test('what is filed while a first sync reads comes once its conversation is known', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(80)
  const oldest = mailbox.in('inbox').at(-1)
  gmail.fault = () => {
    // The size stays at 50 for many requests, so the second condition keeps the answer from being
    // added again. The conversation belongs to the last Inbox mail, which the first 50 do not
    // include yet.
    if (mirror.messages.size === 50 && !mailbox.messages.has('answer')) {
      mailbox.add({ id: 'answer', conversationId: oldest?.threadId, folder: 'archive' })
    }
    return null
  }
  await mirror.sync(MAILBOX)
  expect(mirror.messages.has('answer')).toBe(true)
})

// Each path stops the renewed listing at another step. Until all steps are done the cursor must
// say that it is still listing, and both new mails must arrive in the next pass.
test.each(['/profile', '/messages?labelIds=SENT', '/messages/own', '/messages?q=after', '/messages/filed'])(
  'a renewed listing that is cut off at %s is not over, whatever Gmail forgets meanwhile',
  async (path) => {
    const { gmail, mailbox, source, mirror } = await syncedMailbox(1)
    await mirror.sync(MAILBOX)
    const isListing = () => source.isListing(mirror.cursors.get(MAILBOX))
    mailbox.add({ id: 'own', folder: 'sentitems' })
    mailbox.add({ id: 'filed', conversationId: mailbox.in('inbox')[0]?.threadId, folder: 'archive' })
    gmail.expireCursors()
    gmail.fault = (request) => (request.path.startsWith(path) ? 'no answer' : null)
    await expect(mirror.sync(MAILBOX)).rejects.toThrow('fetch failed')
    expect(isListing()).toBe(true)

    // The history is forgotten a second time, so what was left to do cannot be worked out from it.
    gmail.expireCursors()
    gmail.fault = () => null
    await mirror.sync(MAILBOX)
    expect(isListing()).toBe(false)
    expect([...mirror.messages.keys()]).toEqual(expect.arrayContaining(['own', 'filed']))
  },
)

test('however soon Gmail forgets, each pass ends, and begins with what is missing', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(80)
  await mirror.sync(MAILBOX)
  mailbox.add({ id: 'own', folder: 'sentitems' })
  // Each question for history fails, even right after a new listing. The pass must give up with an
  // error instead of listing for ever, and have the missing mail stored by then.
  gmail.fault = ({ path }) => (path.startsWith('/history') ? { status: 404 } : null)
  await expect(mirror.sync(MAILBOX)).rejects.toThrow('already forgotten')
  expect(mirror.messages.has('own')).toBe(true)
})

test('a large label is read up to the limit', async () => {
  const { gmail, mailbox, mirror } = await syncedMailbox(0, { firstSyncLimit: 700 })
  // The mails lie one second apart. With a limit of 700 the oldest that is read is number 300,
  // which is 300 seconds or five minutes after the start of 1970.
  for (let n = 0; n < 1000; n++) mailbox.add({ receivedAt: new Date(n * 1000).toISOString() })
  await mirror.sync(MAILBOX)
  expect([...mirror.messages.values()].map(({ receivedAt }) => receivedAt).sort()[0]).toBe('1970-01-01T00:05:00.000Z')
  expect(gmail.requests.filter(({ path }) => path.startsWith('/messages?labelIds=INBOX'))).toHaveLength(2)
})

test('an unwatched Inbox is not listed', async () => {
  const { mailbox, mirror } = await syncedMailbox(8)
  mirror.folders = ['SENT', 'Label_1']
  await mirror.sync(MAILBOX)
  expect(mirror.messages.size).toBe(2)
  mailbox.move(mailbox.add({ folder: 'archive' }), 'inbox')
  // An empty list does not mean that nothing is watched: Inbox and Sent are both expected then.
  // The cursors are cleared so that the pass starts from the beginning.
  mirror.folders = []
  mirror.cursors.clear()
  await mirror.sync(MAILBOX)
  expect(mirror.state()).toEqual(stateOf(mailbox))
})

// The status does not settle the kind of error. 401 and 403 mean a lost sign-in only with certain
// codes; a rate limit or a proxy's page must not ask the user to sign in again.
test.each<[string, Fault, unknown]>([
  ['a grant that is gone', { status: 401, code: 'authError' }, NotSignedInError],
  ['a grant that is too narrow', { status: 403, code: 'insufficientPermissions' }, NotSignedInError],
  ['an API that is switched off', { status: 403, code: 'accessNotConfigured' }, 'Gmail 403 on'],
  ['a rate limit', { status: 403, code: 'rateLimitExceeded' }, 'Gmail 403 on'],
  ['a proxy that wants a sign-in of its own', { status: 401, page: '<h1>Sign in</h1>' }, 'Gmail 401 on'],
  ['a hotel that answers everything', { status: 200, page: '<h1>Welcome</h1>' }, 'Something on the way answered'],
  ['no connection', 'no answer', 'fetch failed'],
])('%s ends the pass with its own kind of error', async (_, fault, error) => {
  const { gmail, mirror } = await syncedMailbox(1)
  gmail.fault = () => fault
  // The cast is for the type checker. toThrow gets either an error class or a part of the message.
  await expect(mirror.sync(MAILBOX)).rejects.toThrow(error as string)
})

test.each<Fault>(['no answer', 'answer lost', { status: 400 }, { status: 503 }, { status: 401, code: 'authError' }])(
  'with the fault %o at any request, the next pass makes up for it',
  async (fault) => {
    const { gmail, mailbox, mirror } = await syncedMailbox(0)
    for (const isForgotten of [true, false]) {
      // Moves the fault from the first to the tenth request of a pass, once with the history
      // forgotten and once without. The mailbox is not reset, so each round builds on the state
      // that the last one left.
      for (let request = 1; request <= 10; request++) {
        for (let n = 0; n < 4; n++) mailbox.add({ folder: n % 2 ? 'inbox' : 'sentitems' })
        const held = new Set(mirror.messages.keys())
        // The first round has just two Inbox mails, so archived is undefined there. Each round
        // adds two and takes up to two away, so later rounds find three.
        const [removed, read, archived] = mailbox.in('inbox').slice(-3)
        mailbox.remove(removed.id)
        if (read) mailbox.markRead(read.id)
        if (archived) mailbox.move(archived.id, 'archive')
        if (isForgotten) gmail.expireCursors()
        const start = gmail.requests.length
        // Hits exactly one request, so a retry within the same pass gets through. The pass may
        // therefore end well or fail, and both are accepted; the pass after it has to succeed and
        // set everything right.
        gmail.fault = ({ number }) => (number === start + request ? fault : null)
        await mirror.sync(MAILBOX).catch(() => {})
        gmail.fault = () => null
        await mirror.sync(MAILBOX)
        expect(mirror.state()).toEqual(stateOf(mailbox, held))
      }
    }
  },
)
