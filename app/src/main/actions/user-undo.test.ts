import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { openApp } from '../ipc/testing/open-app.ts'
import { ACTION_APPROVE_DRAFT, ACTION_DISCARD_DRAFT, ACTION_EDIT_DRAFT } from './action-types.ts'
import { setTaskDetailsAction } from './task-actions.ts'

/** A reply of the Drafter's that the user has reworded and approved. */
function appWithApprovedDraft() {
  const { services, tolvane } = openApp()
  const { db, accounts, journal } = services
  receive(db, { accountId: accounts.connect({ email: 'me@tolvane.example' }).id, threadId: 't' })
  const drafts = new DraftRepo(db)
  const draftId = drafts.create({ threadId: 't', to: [], bodyText: 'Yes.' })
  const record = (type: string, before: object | null) =>
    journal.record({
      agent: 'system',
      type,
      targetKind: 'draft',
      targetId: draftId,
      summary: '',
      inverse: { draftId, ...before },
    })
  const edited = record(ACTION_EDIT_DRAFT, drafts.edit(draftId, 'Yes, gladly.'))
  const approved = record(ACTION_APPROVE_DRAFT, drafts.approve(draftId))
  const draft = () => {
    const { state, body_text } = drafts.byId(draftId) ?? {}
    return [state, body_text]
  }
  return { tolvane, journal, drafts, draftId, record, edited, approved, draft }
}

test('what was done to a draft is undone step by step', async () => {
  const { tolvane, drafts, draftId, record, edited, approved, draft } = appWithApprovedDraft()
  const discarded = record(ACTION_DISCARD_DRAFT, drafts.discard(draftId))
  await tolvane.undoAction(discarded)
  expect(draft()).toEqual(['approved', 'Yes, gladly.'])
  await tolvane.undoAction(approved)
  expect(draft()).toEqual(['editing', 'Yes, gladly.'])
  await tolvane.undoAction(edited)
  expect(draft()).toEqual(['pending', 'Yes.'])
})

test('a draft that was sent stays as it was sent, and its actions are not undone', async () => {
  const { tolvane, journal, drafts, draftId, edited, approved, draft } = appWithApprovedDraft()
  drafts.setState(draftId, 'sent')
  for (const action of [edited, approved]) {
    await expect(tolvane.undoAction(action)).rejects.toThrow("This draft was already sent, so it can't be undone.")
    expect(journal.get(action)?.undone_at).toBeNull()
  }
  expect(draft()).toEqual(['sent', 'Yes, gladly.'])
})

test('a closed thread that has been judged anew since stays where it was filed', async () => {
  const { services, tolvane } = openApp()
  const { db, accounts, triage } = services
  receive(db, { accountId: accounts.connect({ email: 'me@tolvane.example' }).id, threadId: 't' })
  const status = () => db.prepare('SELECT status FROM thread').pluck().get()
  triage.classify({ threadId: 't', urgencyScore: 10, category: 'waiting', confidence: 1 })
  const closed = (await tolvane.completeThread('t')) ?? ''
  triage.classify({ threadId: 't', urgencyScore: 80, category: 'needs_reply', confidence: 1 })
  await tolvane.undoAction(closed)
  expect(status()).toBe('awaiting_me')

  const closedAgain = (await tolvane.completeThread('t')) ?? ''
  await tolvane.undoAction(closedAgain)
  expect(status()).toBe('awaiting_me')
})

test('new mail that has ended a snooze stays in sight, whatever snooze is undone', async () => {
  const { services, tolvane } = openApp()
  const { db, accounts, triage } = services
  const accountId = accounts.connect({ email: 'me@tolvane.example' }).id
  receive(db, { accountId, threadId: 't' })
  await tolvane.snoozeThread('t', 'next-week')
  const sooner = (await tolvane.snoozeThread('t', 'tomorrow')) ?? ''
  receive(db, { accountId, threadId: 't', receivedAt: new Date().toISOString() })
  await tolvane.undoAction(sooner)
  expect(triage.isInFront('t')).toBe(true)
})

test('undoing the completion of a task that is open again changes nothing', async () => {
  const { services, tolvane } = openApp()
  const { tasks } = services
  const id = tasks.create({ title: 'Send the figures', owner: 'Ana', status: 'nudge_queued' })
  const completed = (await tolvane.completeTask(id)) ?? ''
  await tolvane.reopenTask(id)
  await tolvane.undoAction(completed)
  expect(tasks.byId(id)).toMatchObject({ status: 'assigned', completed_at: null })
})

test('what the user has typed since is not lost with the details that Vesk replaced', async () => {
  const { services, tolvane } = openApp()
  const { db, journal, tasks } = services
  const id = tasks.create({ title: 'Send the figures', details: 'Two pages' })
  const replaced = setTaskDetailsAction({ db, journal, agent: 'vesk' }, id, 'Three pages').actionId ?? ''
  const typed = (await tolvane.setTaskDetails(id, 'Three pages\nAsk Ana first')) ?? ''
  const back = (await tolvane.setTaskDetails(id, 'Three pages')) ?? ''
  const refusal = 'These details were changed again since. Undo the later change first.'
  await expect(tolvane.undoAction(replaced)).rejects.toThrow(refusal)
  await tolvane.undoAction(back)
  await expect(tolvane.undoAction(replaced)).rejects.toThrow(refusal)
  expect(tasks.byId(id)?.details).toBe('Three pages\nAsk Ana first')
  expect(journal.get(replaced)?.undone_at).toBeNull()
  await tolvane.undoAction(typed)
  await tolvane.undoAction(replaced)
  expect(tasks.byId(id)?.details).toBe('Two pages')
})
