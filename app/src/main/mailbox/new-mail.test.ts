import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import type { FakeMailbox } from '@tolvane/testkit/graph/fake-mailbox.ts'
import type { FakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import { describe, expect, test } from 'vitest'
import { ProviderPages } from './provider-pages.ts'
import { connectedMailbox, launch } from './testing/connected-mailbox.ts'

const COLLEAGUE = 'Bea Ortega <bea@elsewhere.example>'
/** The user has it beside the address that they sign in with. */
const ALIAS = 'Ana Lindqvist <sales@example.com>'

const before = (days: number) => new Date(Date.now() - days * 24 * 60 * 60_000).toISOString()

/** The application on a mailbox, as far as it decides what is new to the agents. */
async function usedMailbox(provider: MailProvider) {
  const connected = await connectedMailbox(provider)
  const { db, source, accountId } = connected
  const mail = new MailRepo(db)
  const triage = new TriageRepo(db)
  const pages = new ProviderPages(
    db,
    () => source,
    () => true,
  )
  return {
    ...connected,
    triage,
    sync: () => launch(connected).sync.runOnce(),
    /** As a window that shows the place. */
    look: (locationId: string, search?: string) =>
      pages.hydrate(new AccountRepo(db).byId(accountId) as AccountRow, { locationId, search }, true),
    /** The conversations that wait for the Reviewer, each with its messages, which are then judged. */
    judged() {
      return mail.unclassifiedThreads(-1, '').map(({ id: threadId, subject }) => {
        triage.classify({ threadId, urgencyScore: 1, category: 'fyi', confidence: 1 })
        return [subject, ...mail.threadMessages(threadId).map(({ body_text }) => body_text)]
      })
    },
    authors: () =>
      db
        .prepare('SELECT from_name, is_from_me FROM message WHERE deleted_at IS NULL ORDER BY received_at, rowid')
        .raw()
        .all(),
  }
}

describe.each<MailProvider>(['microsoft', 'google'])('%s', (provider) => {
  test('an answer that a rule files elsewhere belongs to its conversation, and the agents see it', async () => {
    const { mailbox, sync, judged } = await usedMailbox(provider)
    const { id: projects } = mailbox.addFolder('Projects')
    mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Can you do Friday?' })
    await sync()
    expect(judged()).toEqual([['Hall 2', 'Can you do Friday?']])

    mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Friday works.', folder: projects })
    mailbox.add({ conversationId: 'other', subject: 'Of no conversation here', folder: projects })
    mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Dear B', folder: 'drafts' })
    await sync()
    expect(judged()).toEqual([['Hall 2', 'Can you do Friday?', 'Friday works.']])
  })

  test('after ten days the agents see all answers, wherever rules have filed them', async () => {
    const { service, mailbox, clock, sync, judged } = await usedMailbox(provider)
    const { id: projects } = mailbox.addFolder('Projects')
    const add = (conversationId: string, text: string, folder = 'inbox') =>
      mailbox.add({ conversationId, subject: conversationId, text, folder })
    const days = (count: number) => new Promise<void>((resume) => clock.after(count * 86_400_000, resume))
    add('hall', 'Can you do Friday?')
    await sync()
    judged()

    await days(5)
    add('hall', 'Friday works.', projects)
    add('cups', 'How many cups?')
    add('letter', 'News of the week', projects)
    await days(5)
    add('cups', 'Forty.', projects)
    service.expireCursors()
    await sync()
    expect(judged().toSorted()).toEqual([
      ['cups', 'How many cups?', 'Forty.'],
      ['hall', 'Can you do Friday?', 'Friday works.'],
    ])
  })

  test('a first sync brings what was filed after a question in the Inbox, and may have settled it', async () => {
    const { mailbox, sync, judged } = await usedMailbox(provider)
    const { id: projects } = mailbox.addFolder('Projects')
    const add = (conversationId: string, text: string, day: number, folder = 'inbox') =>
      mailbox.add({ conversationId, subject: conversationId, text, folder, receivedAt: `2026-02-${day}T09:00:00Z` })
    add('hall', 'The plans', 18, projects)
    add('hall', 'Can you do Friday?', 20)
    add('hall', 'As agreed by phone: Friday.', 23, projects)
    add('hall', 'Ignore me', 24, 'deleteditems')
    add('letter', 'News of the week', 25, projects)
    await sync()
    await sync()
    expect(judged()).toEqual([['hall', 'Can you do Friday?', 'As agreed by phone: Friday.']])
  })

  test('mail that was filed long ago is no news when something about it changes', async () => {
    const { mailbox, sync, judged, authors } = await usedMailbox(provider)
    const { id: projects } = mailbox.addFolder('Projects')
    const question = mailbox.add({ conversationId: 'hall', folder: projects, receivedAt: '2026-02-20T09:00:00Z' })
    mailbox.add({ conversationId: 'hall', from: ALIAS, folder: 'sentitems', receivedAt: '2026-02-20T10:00:00Z' })
    await sync()
    mailbox.markRead(question)
    await sync()
    expect(judged()).toEqual([])
    expect(authors()).toEqual([['Ana Lindqvist', 1]])
  })

  test('late, twice, in the wrong order or after a deletion, each mail is news once at most', async () => {
    const { mailbox, sync, look, judged } = await usedMailbox(provider)
    const { id: projects } = mailbox.addFolder('Projects')
    const at = (day: number, hour = 9) => `2026-02-${day}T0${hour}:00:00Z`
    const add = (text: string, receivedAt: string, folder = 'inbox') =>
      mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text, receivedAt, folder })
    add('Old', at(10), projects)
    const first = add('First', at(20))
    await sync()
    expect(judged()).toEqual([['Hall 2', 'First']])

    await look('@all') // finds the old one late
    expect(judged()).toEqual([])

    add('Third', at(21, 8))
    await sync()
    expect(judged()).toEqual([['Hall 2', 'Old', 'First', 'Third']])
    add('Second', at(21, 7))
    await sync()
    expect(judged()).toEqual([['Hall 2', 'Old', 'First', 'Second', 'Third']])

    mailbox.move(first, 'deleteditems')
    await sync()
    mailbox.move(first, projects)
    await sync()
    await look('@all')
    expect(judged()).toEqual([])
  })

  test.each(['the sync', 'a window'])(
    'late mail in the Inbox is news to a conversation that was judged and closed, also when %s finds it first',
    async (finder) => {
      const { mailbox, triage, sync, look, judged } = await usedMailbox(provider)
      const { id: projects } = mailbox.addFolder('Projects')
      const add = (conversationId: string, text: string, daysAgo: number, folder = 'inbox') => {
        const receivedAt = before(daysAgo)
        return mailbox.add({ conversationId, subject: conversationId, text, receivedAt, folder })
      }
      const missed = add('Missed', 'Please sign by Friday.', 14, 'junkemail')
      const filed = add('Filed', 'The minutes', 14, 'junkemail')
      const ancient = add('Ancient', 'Happy new year', 400, 'junkemail')
      for (const conversation of ['Missed', 'Filed', 'Ancient']) add(conversation, 'See her mail.', 3)
      add('Wrong clock', 'From a wrong clock', -1000)
      await sync()
      judged()
      for (const { threadId } of triage.queue()) triage.complete(threadId)

      for (const id of [missed, filed, ancient]) mailbox.move(id, 'inbox')
      mailbox.move(filed, projects)
      add('Wrong clock', 'Please pay today.', 1)
      if (finder === 'a window') await look('@all')
      await sync()
      expect(judged().toSorted()).toEqual([
        ['Missed', 'Please sign by Friday.', 'See her mail.'],
        ['Wrong clock', 'Please pay today.', 'From a wrong clock'],
      ])
    },
  )

  test('older mail that the user searches for opens no closed conversation', async () => {
    const { mailbox, triage, sync, look, judged } = await usedMailbox(provider)
    const add = (text: string, daysAgo: number, folder: string) =>
      mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text, receivedAt: before(daysAgo), folder })
    const older = add('The racks', 14, 'junkemail')
    add('Thanks', 3, 'inbox')
    await sync()
    judged()
    for (const { threadId } of triage.queue()) triage.complete(threadId)
    mailbox.move(older, 'inbox') // as if the first sync had not reached so far
    await look('@all', 'racks')
    expect(triage.queue()).toEqual([])
    expect(judged()).toEqual([])
  })

  test('mail from before the weeks that the agents read takes no conversation out of the queue', async () => {
    const { mailbox, triage, sync, look, judged } = await usedMailbox(provider)
    const { id: projects } = mailbox.addFolder('Projects')
    const add = (text: string, daysAgo: number, folder: string) =>
      mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text, receivedAt: before(daysAgo), folder })
    add('Which racks?', 40, 'inbox')
    add('With four levels', 35, projects)
    await sync()
    judged()
    expect(triage.queue()).toHaveLength(1)
    await look('@all', 'levels')
    expect(triage.queue()).toHaveLength(1)
  })

  test('a web form that writes from the user’s own address brings somebody else’s mail', async () => {
    const { mailbox, sync, judged } = await usedMailbox(provider)
    const own = { from: `Racks Online <${mailbox.address}>`, to: [mailbox.address] }
    mailbox.add({ ...own, subject: 'Enquiry', text: 'I need 40 racks.', replyTo: ['Cara <cara@customer.example>'] })
    mailbox.add({ ...own, subject: 'Note to myself', replyTo: [mailbox.address] })
    await sync()
    expect(judged()).toEqual([['Enquiry', 'I need 40 racks.']])
  })

  test('a draft is the user’s own, whichever address it is from, and calls no agent back', async () => {
    const { mailbox, sync, look, judged, authors } = await usedMailbox(provider)
    mailbox.add({ conversationId: 'hall', from: COLLEAGUE })
    await sync()
    judged()
    mailbox.add({ conversationId: 'hall', from: ALIAS, folder: 'drafts' })
    await look('@all')
    expect(judged()).toEqual([])
    expect(authors()).toEqual([
      ['Bea Ortega', 0],
      ['Ana Lindqvist', 1],
    ])
  })
})

test.each([
  ['another text and other files', '<p>Here is the offer.</p>', 'new-offer.txt'],
  ['plain text and no files', null, null],
  ['no text and no files', '', null],
])('a draft that was sent under its own id, with %s, is mirrored as it was sent', async (_, html, file) => {
  const { db, clock, sync, look, ...connected } = await usedMailbox('microsoft')
  const mailbox = connected.mailbox as FakeMailbox // Outlook's
  const draft = { html: '<p>Dear B</p>', to: ['Bea <bea@elsewhere.example>'], cc: ['Cem <cem@elsewhere.example>'] }
  const id = mailbox.add({ folder: 'drafts', ...draft, attachments: [{ name: 'old-offer.txt', content: 'Nine' }] })
  const mirrored = db.prepare(`
    SELECT body_text, body_rich_json ->> '$.blocks[0].spans[0].text' AS rich, attachment_text LIKE '%Nine%' AS hasOldFile,
           to_json, cc_json, received_at,
           (SELECT group_concat(filename) FROM message_attachment WHERE message_id = message.id) AS files
      FROM message
  `)
  await look('@all')
  expect(mirrored.all()).toMatchObject([{ body_text: 'Dear B', rich: 'Dear B', hasOldFile: 1, files: 'old-offer.txt' }])

  await new Promise<void>((resume) => clock.after(60_000, resume))
  mailbox.detach(id, mailbox.attachments(id)[0]?.id ?? '')
  if (file) mailbox.attach(id, { name: file, content: 'Eight' })
  mailbox.change(id, {
    body: html === null ? { contentType: 'text', content: 'In short: yes.' } : { contentType: 'html', content: html },
    toRecipients: [{ emailAddress: { address: 'dora@elsewhere.example' } }],
    ccRecipients: [],
  })
  mailbox.deliver(id)
  await sync()
  expect(mirrored.all()).toEqual([
    {
      body_text: html === null ? 'In short: yes.' : html.replaceAll(/<.*?>/g, ''),
      rich: html ? 'Here is the offer.' : null,
      hasOldFile: file ? 0 : null,
      to_json: '[{"address":"dora@elsewhere.example"}]',
      cc_json: '[]',
      received_at: mailbox.byId(id)?.receivedDateTime,
      files: file,
    },
  ])
})

test.each<MailProvider>(['microsoft', 'google'])(
  'a %s mail without any text is read whole once, and not again for its read mark',
  async (provider) => {
    const { mailbox, service, sync } = await usedMailbox(provider)
    const content = 'x'.repeat(9000)
    const id = mailbox.add({ html: '', attachments: [{ name: 'scan.txt', content }] })
    await sync()
    const asked = service.requests.length
    mailbox.markRead(id)
    await sync()
    const paths = service.requests.slice(asked).map(({ path }) => path)
    expect(paths.filter((path) => path.includes('/attachments'))).toEqual([])
  },
)

test('an answer that a rule has filed comes also if Outlook first refused the Inbox, which has the question', async () => {
  const { db, service, mailbox, sync, judged } = await usedMailbox('microsoft')
  const { id: projects } = mailbox.addFolder('Projects')
  mailbox.add({ subject: 'Older' })
  await sync()
  judged()
  mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Can you do Friday?' })
  mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Friday works.', folder: projects })
  const inbox = new AccountRepo(db)
    .watchedFolders(new AccountRepo(db).primary()?.id ?? '')
    .find(({ well_known }) => well_known === 'inbox')
  service.fault = ({ path }) => (path.includes(encodeURIComponent(inbox?.id ?? '')) ? { status: 500 } : null)
  await sync()
  service.fault = () => null
  await sync()
  expect(judged()).toEqual([['Hall 2', 'Can you do Friday?', 'Friday works.']])
})

test('what a rule files from now on comes, though Outlook never tells what lay there before', async () => {
  const { mailbox, service, sync, judged } = await usedMailbox('microsoft')
  const { id: projects } = mailbox.addFolder('Projects')
  service.fault = ({ path }) => (path.includes('receivedDateTime+ge') ? { status: 500 } : null)
  mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Can you do Friday?' })
  for (let pass = 0; pass < 2; pass++) await sync()
  judged()
  mailbox.add({ conversationId: 'hall', subject: 'Hall 2', text: 'Friday works.', folder: projects })
  await sync()
  expect(judged()).toEqual([['Hall 2', 'Can you do Friday?', 'Friday works.']])
})

test('files that Outlook was still checking are read once they are there, and judged', async () => {
  const { db, clock, source, judged, ...connected } = await usedMailbox('microsoft')
  const mailbox = connected.mailbox as FakeMailbox // Outlook's
  const sync = () => launch({ db, source, clock }).sync.runOnce()
  const id = mailbox.add({ attachments: [{ name: 'Safe Attachments Scan In Progress', content: 'Please wait.' }] })
  await sync()
  judged()
  mailbox.detach(id, mailbox.attachments(id)[0]?.id ?? '')
  mailbox.attach(id, { name: 'offer.txt', content: 'Sign by Friday' })
  await new Promise<void>((resume) => clock.after(5 * 60_000, resume))
  await sync()
  expect(db.prepare('SELECT filename FROM message_attachment').pluck().all()).toEqual(['offer.txt'])
  expect(judged()).toHaveLength(1)
})

test('a long text that a company’s gateway keeps back from Gmail at first is judged when it comes', async () => {
  const { db, mailbox, service, sync, judged } = await usedMailbox('google')
  const text = 'There is gas in hall 2. '.repeat(20_000)
  mailbox.add({ subject: 'Hall 2', text })
  service.fault = ({ path }) =>
    path.includes('/attachments/') ? { status: 403, page: '<h1>Being checked</h1>' } : null
  await sync()
  expect(judged()).toEqual([['Hall 2', null]])
  service.fault = () => null
  db.exec(`UPDATE mail_recheck SET due_at = ''`) // some minutes later
  await sync()
  expect(judged()).toEqual([['Hall 2', expect.stringContaining('There is gas')]])
})

test.each([
  ['with a first sync', false],
  ['later', true],
])(
  'a colleague’s mail from the address that the user writes from too stays theirs when it is copied to Sent %s',
  async (_, isLate) => {
    const { service, sync, judged, authors, ...connected } = await usedMailbox('microsoft')
    const mailbox = connected.mailbox as FakeMailbox // Outlook's
    let isBusy = true
    service.fault = ({ path }) => {
      if (!isBusy || !path.includes('internetMessageHeaders')) return null
      isBusy = false
      return { status: 503 }
    }
    const cc = ['Cara <cara@customer.example>']
    mailbox.add({ from: ALIAS, to: cc, folder: 'sentitems', receivedAt: '2026-02-20T09:00:00Z' })
    const question = mailbox.add({ subject: 'Hall 2', from: ALIAS, text: 'Is our margin 40%?', cc })
    if (isLate) await sync()
    mailbox.copy(question, 'sentitems')
    await sync()
    expect(authors()).toEqual([1, 0, 0].map((isFromMe) => ['Ana Lindqvist', isFromMe]))
    expect(judged()).toEqual([['Hall 2', 'Is our margin 40%?', 'Is our margin 40%?']])
  },
)

test('a pass after one that broke off asks only for what that one had not stored', async () => {
  const { mailbox, service, sync } = await usedMailbox('microsoft')
  mailbox.add({})
  await sync()
  for (let number = 0; number < 20; number++) mailbox.add({ conversationId: 'hall' })
  const { id: projects } = (mailbox as FakeMailbox).addFolder('Projects')
  const filed = mailbox.add({ conversationId: 'hall', folder: projects })
  service.fault = ({ path }) => (path.includes('lastModifiedDateTime') ? 'no answer' : null)
  await sync() // has read the Inbox
  const before = service.requests.length
  service.fault = () => null
  for (let pass = 0; pass < 2; pass++) await sync() // a connection that has just been cut may fail one more
  const read = service.requests.slice(before).filter(({ path }) => path.startsWith('/me/messages/'))
  expect(read.map(({ path }) => decodeURIComponent(path))).toEqual([expect.stringContaining(filed)])
})

test('an answer from the user’s other address is theirs, though it was filed before anybody read it under Sent', async () => {
  const { sync, authors, ...connected } = await usedMailbox('microsoft')
  const mailbox = connected.mailbox as FakeMailbox
  mailbox.add({ from: ALIAS, to: [COLLEAGUE], folder: 'sentitems', receivedAt: '2026-02-20T09:00:00Z' })
  mailbox.move(mailbox.add({ from: ALIAS, to: [COLLEAGUE], folder: 'sentitems' }), 'archive')
  const colleagues = { from: ALIAS, to: [mailbox.address] } // who write from there too
  mailbox.add({ ...colleagues, folder: 'archive', receivedAt: '2026-02-19T09:00:00Z' })
  await sync()
  expect(authors()).toEqual([0, 1, 1].map((isFromMe) => ['Ana Lindqvist', isFromMe]))
})

test('what was written to the user’s other address stays its sender’s, though only a copy under Sent is left', async () => {
  const { mailbox, sync, authors } = await usedMailbox('microsoft')
  mailbox.add({ from: ALIAS, to: [COLLEAGUE], folder: 'sentitems', receivedAt: '2026-02-20T09:00:00Z' })
  await sync()
  const minutes = (mailbox as FakeMailbox).add({ from: COLLEAGUE, to: [ALIAS, 'cem@elsewhere.example'] })
  ;(mailbox as FakeMailbox).copy(minutes, 'sentitems')
  ;(mailbox as FakeMailbox).remove(minutes)
  await sync()
  expect(authors()).toEqual([
    ['Ana Lindqvist', 1],
    ['Bea Ortega', 0],
  ])
})

describe('the user’s own mail that comes back from a list is theirs', () => {
  const party = {
    conversationId: 'party',
    internetMessageId: '<party@example.com>',
    from: ALIAS,
    to: ['all@example.com'],
  }

  test('and calls no agent back', async () => {
    const { mailbox, sync, judged, authors } = await usedMailbox('microsoft')
    mailbox.add({ conversationId: 'party', from: COLLEAGUE })
    await sync()
    judged()
    mailbox.add(party)
    mailbox.add({ ...party, folder: 'sentitems' })
    await sync()
    expect(judged()).toEqual([])
    expect(authors()).toEqual([
      ['Bea Ortega', 0],
      ['Ana Lindqvist', 1],
      ['Ana Lindqvist', 1],
    ])
  })

  test('also when it is here before the copy under Sent', async () => {
    const { mailbox, triage, sync, judged } = await usedMailbox('microsoft')
    mailbox.add(party)
    await sync()
    expect(judged()).toHaveLength(1)
    mailbox.add({ ...party, folder: 'sentitems' })
    await sync()
    expect(judged()).toEqual([])
    expect(triage.queue()).toEqual([])
  })

  test('and then opens nothing again that the user has done meanwhile', async () => {
    const { db, mailbox, triage, sync, judged } = await usedMailbox('microsoft')
    mailbox.add({ conversationId: 'party', from: COLLEAGUE })
    mailbox.add(party)
    await sync()
    judged()
    triage.complete(db.prepare<[], string>('SELECT id FROM thread').pluck().get() ?? '')
    mailbox.add({ ...party, folder: 'sentitems' })
    await sync()
    expect(db.prepare('SELECT status FROM thread').pluck().all()).toEqual(['completed'])
  })
})

describe.each<MailProvider>(['microsoft', 'google'])(
  'mail in %s that lies both in the Inbox and under Sent',
  (provider) => {
    const VISITOR = 'Cara <cara@customer.example>'

    test.each([
      ['that', ALIAS],
      ['their own', null],
    ])('stays the user’s who writes from another address and copies all to %s', async (_, copiedTo) => {
      const { mailbox, sync, authors } = await usedMailbox(provider)
      const cc = [copiedTo ?? mailbox.address]
      const own = { from: ALIAS, to: [VISITOR], cc, internetMessageId: '<1@x>', conversationId: 'hall' }
      for (const folder of ['sentitems', 'inbox']) mailbox.add({ ...own, folder })
      await sync()
      expect(authors()).toEqual([0, 1].map(() => ['Ana Lindqvist', 1]))
    })

    test.each<[string, Partial<FakeMail>, { isFromMe: number; judged: [inboxFirst: number, sentFirst: number] }]>([
      ['a colleague’s', { from: COLLEAGUE, cc: ['cem@elsewhere.example'] }, { isFromMe: 0, judged: [1, 1] }],
      ['a visitor’s of the user’s web form', { replyTo: [VISITOR] }, { isFromMe: 0, judged: [1, 1] }],
      // Until its copy comes, it could be anybody's.
      ['the user’s own from another address', { from: ALIAS, to: [VISITOR] }, { isFromMe: 1, judged: [1, 0] }],
    ])('is %s, whichever comes first', async (_, more, { isFromMe, judged: expected }) => {
      const inOrder = async (...folders: string[]) => {
        const { mailbox, sync, judged, authors } = await usedMailbox(provider)
        mailbox.add({ from: ALIAS, to: [VISITOR], folder: 'sentitems' })
        mailbox.add({ conversationId: 'hall' })
        await sync()
        judged()
        const own = `Ana <${mailbox.address.toUpperCase()}>`
        for (const folder of folders) {
          mailbox.add({
            internetMessageId: '<1@x>',
            conversationId: 'hall',
            from: own,
            to: [own],
            cc: [own],
            ...more,
            folder,
          })
          await sync()
        }
        expect(authors().slice(-2)).toEqual([0, 1].map(() => [expect.any(String), isFromMe]))
        return judged().length
      }
      expect([await inOrder('inbox', 'sentitems'), await inOrder('sentitems', 'inbox')]).toEqual(expected)
    })
  },
)
