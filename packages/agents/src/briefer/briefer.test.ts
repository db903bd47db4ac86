import { Journal } from '@tolvane/core/journal.ts'
import type { NewClassification } from '@tolvane/core/repos/agents/classification.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { DEFAULT_PROFILE } from '@tolvane/core/repos/settings/profile.ts'
import type { CompletionRequest, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { Briefer } from './briefer.ts'

const NOW = new Date(2026, 2, 2, 7, 15)

function briefing(...answers: object[]) {
  const db = emptyMailbox()
  const requests: CompletionRequest[] = []
  const provider = {
    async complete(request: CompletionRequest) {
      const value = answers[requests.push(request) - 1]
      return { value, model: 'm-1', costCents: 3 }
    },
  } as unknown as ProviderAdapter
  const journal = new Journal(db)
  const briefer = new Briefer({ db, journal, provider, profile: () => DEFAULT_PROFILE, now: () => NOW })
  let count = 0
  const judge = (subject: string, judgement: Partial<NewClassification>, isFromMe = false) => {
    const providerThreadId = `t-${++count}`
    const receivedAt = new Date(NOW.getTime() - 3_600_000).toISOString()
    receive(db, { threadId: providerThreadId, subject, from: { name: 'Ana Keller' }, receivedAt, isFromMe })
    const threadId = db.prepare<[], string>('SELECT id FROM thread ORDER BY rowid DESC').pluck().get() ?? ''
    const category = 'needs_decision'
    new TriageRepo(db).classify({ threadId, urgencyScore: 50, category, confidence: 0.9, ...judgement })
  }
  return { db, briefer, requests, judge, journal }
}

const values = (brief: Awaited<ReturnType<Briefer['generate']>>) =>
  brief?.tiles.map(({ value, note }) => `${value} ${note}`)

test('a brief tells what the queue holds, and is counted anew each time it is read', async () => {
  const { db, briefer, requests, judge, journal } = briefing({
    narrative: ' Two rates go up. ',
    decisions_note: 'all money',
  })
  judge('Rates\nto rise', { urgencyScore: 95, deadlineAt: '2026-03-09', reasoning: 'The window closes.' })
  judge('Lease', { category: 'needs_reply' })
  judge('Odd one', { held: true, confidence: 0.4 })
  judge('News', { category: 'fyi' })
  const brief = await briefer.generate()
  expect(brief).toMatchObject({ forDate: '2026-03-02', narrative: 'Two rates go up.', costCents: 3, messagesRead: 4 })
  expect(values(brief)).toEqual([
    '1 all money',
    '1 all arrived today',
    '0 nothing outstanding',
    '1 could not classify confidently',
    '0 nothing drafted',
  ])
  expect(brief?.cards.map(({ subject }) => subject)).toEqual(['Rates\nto rise', 'Odd one'])
  expect(requests[0].messages[0].content).toBe(`Today is Mon Mar 02 2026 (2026-03-02).

4 messages have arrived since yesterday.

Need a decision from the reader (1):
  - [95] Rates to rise — from Ana Keller, due 2026-03-09
      The window closes.

Need a reply, but no judgement call (1):
  - [50] Lease — from Ana Keller

Parked on other people (0):
  (none)

Could not be classified confidently, so held for the reader (1):
  - [50] Odd one — from Ana Keller`)
  expect(journal.recent(1)[0]).toMatchObject({ type: 'brief', inverse_payload: null })

  const decisions = () => values(briefer.get('2026-03-02'))?.[0]
  expect(decisions()).toBe('1 all money')
  judge('Another', {})
  db.exec(`UPDATE message SET ingested_at = '2027-01-01' WHERE subject = 'Another'`)
  expect(decisions()).toBe('2 1 with a deadline') // the note was about other decisions
  expect(briefer.get('2026-03-02')?.newerMessages).toBeGreaterThan(0)
  expect(briefer.get('2026-03-03')).toBeNull()

  const yesterdayEvening = new Date(2026, 2, 1, 17).toISOString()
  db.prepare(`UPDATE thread SET last_message_at = ? WHERE subject = 'Lease'`).run(yesterdayEvening)
  expect(values(briefer.get('2026-03-02'))?.[1]).toBe('1 1 waiting since yesterday')
})

test('the model gets the numbers that stand on the tiles, also of what it is not shown', async () => {
  const { briefer, requests, judge } = briefing({ narrative: 'A full day.' })
  const deadlineAt = new Date(2026, 2, 9, 0, 30).toISOString()
  judge('Bids', { category: 'waiting', deadlineAt }, true)
  for (let index = 0; index < 70; index++) judge('Lease', { category: 'needs_reply' })
  judge('News', { category: 'waiting', urgencyScore: 1 })
  const brief = await briefer.generate()
  const [, ...sections] = `${requests[0].messages[0].content}`.split('\n\n').slice(1)
  expect(sections.map((section) => section.split('\n').filter((line) => !line.includes('Lease')))).toEqual([
    ['Need a decision from the reader (0):', '  (none)'],
    ['Need a reply, but no judgement call (70):', '  (11 not listed)'],
    ['Parked on other people (2):', '  - [50] Bids, due 2026-03-09', '  (1 not listed)'],
    ['Could not be classified confidently, so held for the reader (0):', '  (none)'],
  ])
  expect(brief?.tiles.map(({ value }) => value)).toEqual([0, 70, 2, 0, 0])
})

test('a second brief of the day takes the place of the first, and a failed one leaves it', async () => {
  const { db, briefer, judge } = briefing(
    { narrative: 'First.', decisions_note: 'x'.repeat(41) },
    { narrative: ' ' },
    { narrative: 'Second.' },
  )
  judge('Rates', { deadlineAt: '2026-03-09' })
  expect(values(await briefer.generate())?.[0]).toBe('1 1 with a deadline')
  await expect(briefer.generate()).rejects.toThrow('The brief provider returned no narrative.')
  expect(briefer.get('2026-03-02')?.narrative).toBe('First.')
  await briefer.generate()
  expect(briefer.get('2026-03-02')?.narrative).toBe('Second.')
  expect(db.prepare('SELECT count(*) FROM brief').pluck().get()).toBe(1)
})

test('without anything judged there is no brief, and no call', async () => {
  const { briefer, requests } = briefing()
  expect(await briefer.generate()).toBeNull()
  expect(requests).toEqual([])
})

test('who asks for a brief that is being written gets that one', async () => {
  const { briefer, requests, judge } = briefing({ narrative: 'One.' }, { narrative: 'Two.' })
  judge('Lease', {})
  const both = await Promise.all([briefer.generate(), briefer.generate()])
  expect(both.map((brief) => brief?.narrative)).toEqual(['One.', 'One.'])
  expect((await briefer.generate())?.narrative).toBe('Two.')
  expect(requests).toHaveLength(2)
})
