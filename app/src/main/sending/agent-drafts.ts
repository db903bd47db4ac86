import type { Db } from '@tolvane/core/db/store.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { sourceAt } from './compose-source.ts'
import { composeSubject } from './new-draft.ts'

/**
 * Agents write drafts of their own kind, for Triage and the Board. This gives each that is new a copy in the composer, with
 * the same id: there the user changes and sends it.
 */
export function syncLegacyComposerDrafts(db: Db): void {
  const compose = new ComposeRepo(db)
  for (const draft of new DraftRepo(db).withoutCopy()) {
    const { id, accountId, threadId, kind, to, subject, threadSubject, bodyText, actionId, createdAt, updatedAt } =
      draft
    compose.importLegacy({
      id,
      accountId,
      threadId,
      sourceMessageId: sourceAt(db, threadId, createdAt) ?? undefined,
      mode: kind,
      origin: kind === 'nudge' ? 'chaser' : 'drafter',
      originActionId: actionId ?? undefined,
      to,
      subject: subject ?? composeSubject(kind, threadSubject ?? ''),
      bodyText,
      createdAt,
      updatedAt,
    })
  }
}
