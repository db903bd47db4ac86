import type { Db } from '@tolvane/core/db/store.ts'
import { ScanRepo } from '@tolvane/core/repos/agents/scans.ts'
import { ComposeRepo, type CreateComposeDraft } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeState } from '@tolvane/core/repos/compose/compose-draft.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { beforeEach, expect, test } from 'vitest'
import { isUntouchedNewDraft } from '#shared/compose/untouched-draft.ts'
import { discardComposeDraft, discardUntouchedNewDraft } from './discard-draft.ts'

let db: Db
let compose: ComposeRepo
let repos: { compose: ComposeRepo; drafts: DraftRepo }

beforeEach(() => {
  db = emptyMailbox()
  compose = new ComposeRepo(db)
  repos = { compose, drafts: new DraftRepo(db) }
  receive(db, { threadId: 't' })
  repos.drafts.markScanned('t')
})

const create = (draft: Partial<CreateComposeDraft> = {}) =>
  compose.create({ accountId: 'account-1', mode: 'new', ...draft })

const wasRead = () => new ScanRepo(db).scannedAt('drafter', 't') !== null

test.each<[CreateComposeDraft['origin'], ComposeState, string | undefined, boolean]>([
  ['drafter', 'editing', 't', true],
  ['drafter', 'queued', 't', true],
  ['drafter', 'send_unknown', 't', false], // it may have been delivered
  ['drafter', 'discarded', 't', false],
  ['drafter', 'editing', undefined, false],
  ['human', 'editing', 't', false],
  ['chaser', 'editing', 't', false],
])('after a draft by %s in %s on %s is discarded, the Drafter writes anew: %s', (origin, state, threadId, isAnew) => {
  const { id } = create({ mode: 'reply', origin, threadId })
  db.prepare('UPDATE compose_draft SET state = ? WHERE id = ?').run(state, id)
  expect(discardComposeDraft(repos, id).state).toBe('discarded')
  expect(wasRead()).toBe(!isAnew)
})

test('a draft on its way out is not discarded, and its thread stays read', () => {
  const { id } = create({ mode: 'reply', origin: 'drafter', threadId: 't' })
  db.prepare(`UPDATE compose_draft SET state = 'sending' WHERE id = ?`).run(id)
  expect(() => discardComposeDraft(repos, id)).toThrow('This draft is currently being sent.')
  expect(wasRead()).toBe(true)
})

test('a new message that nobody wrote in goes when its window closes', () => {
  const { id } = create()
  expect(discardUntouchedNewDraft(repos, id)).toBe(true)
  expect(compose.byId(id)?.state).toBe('discarded')
  expect(discardUntouchedNewDraft(repos, id)).toBe(false)
  expect(discardUntouchedNewDraft(repos, 'unknown')).toBe(false)
})

test('words that were typed and taken back keep the message', () => {
  const { id } = create()
  compose.save(id, 1, { bodyText: 'Dear' })
  compose.save(id, 2, { bodyText: '' })
  expect(discardUntouchedNewDraft(repos, id)).toBe(false)
  expect(compose.byId(id)?.state).toBe('editing')
})

test.each([
  { mode: 'reply' },
  { origin: 'vesk' },
  { state: 'queued' },
  { revised: true },
  { to: [{}] },
  { cc: [{}] },
  { bcc: [{ name: 'Ana' }] },
  { subject: ' ' },
  { bodyText: '\n' },
  { includeOriginalAttachments: true },
  { attachments: [{}] },
] as const)('a draft with %j is not untouched', (touched) => {
  const draft = create()
  expect(isUntouchedNewDraft(draft)).toBe(true)
  expect(isUntouchedNewDraft({ ...draft, ...touched })).toBe(false)
})
