import { Journal } from '@tolvane/core/journal.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { undoUnlessBeingSent, withDraftSendClaim } from './send-claims.ts'

test('a draft is sent by one window at a time', async () => {
  const answer = Promise.withResolvers<string>()
  const first = withDraftSendClaim('draft', () => answer.promise)
  await expect(withDraftSendClaim('draft', async () => 'again')).rejects.toThrow(
    'That draft is already being sent. Wait for the current attempt to finish.',
  )
  expect(await withDraftSendClaim('another', async () => 'sent')).toBe('sent')
  answer.reject(new Error('No.'))
  await expect(first).rejects.toThrow('No.')
  expect(await withDraftSendClaim('draft', async () => 'sent')).toBe('sent')
})

test('an approval is not undone while its draft is on its way out', async () => {
  const db = emptyMailbox()
  receive(db, { threadId: 't' })
  const drafts = new DraftRepo(db)
  const journal = new Journal(db).register('approve', () => drafts.restoreUnsent(draftId, 'pending'))
  const draftId = drafts.create({ threadId: 't', to: [], bodyText: 'Yes.' })
  drafts.approve(draftId)
  const approval = { agent: 'system', type: 'approve', targetKind: 'draft', summary: 'Approved' } as const
  const byInverse = journal.record({ ...approval, targetId: 't', inverse: { draftId } })
  const byTarget = journal.record({ ...approval, targetId: draftId, inverse: null })

  const answer = Promise.withResolvers<void>()
  const sending = withDraftSendClaim(draftId, () => answer.promise)
  for (const action of [byInverse, byTarget]) {
    await expect(undoUnlessBeingSent(journal, action)).rejects.toThrow(
      "This draft is being sent right now, so it can't be undone.",
    )
  }
  expect(drafts.byId(draftId)?.state).toBe('approved')

  answer.resolve()
  await sending
  await undoUnlessBeingSent(journal, byInverse)
  expect(drafts.byId(draftId)?.state).toBe('pending')
})
