/*
 * Fills an empty store with one account, two conversations and one task, and exports the texts by
 * which the journey recognises them on the screen. The rows and a marker in the settings are
 * written in one transaction, so a failure halfway leaves neither. The account comes first,
 * because both messages carry its id; the thread ids then tie routes and triage to those messages.
 */
import type { Db } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'

const SEEDED_KEY = 'stateful-smoke.seeded-v1'
const SEED_NOTE = 'Synthetic .invalid stateful smoke seed.'

/** What the journey finds again. */
export const TARGET_SUBJECT = 'Stateful route sentinel for release review'
export const TARGET_BODY = 'Synthetic release review content containing onyxstatefulneedle.'
export const OTHER_SUBJECT = 'Stateful unrelated synthetic message'
/**
 * Stands in the target's body and preview and nowhere in the other message, so a search for it has
 * one conversation to find.
 */
export const SEARCH_TERM = 'onyxstatefulneedle'
export const BRANCH = 'Stateful Branch'
export const TASK_TITLE = 'Stateful smoke reconcile synthetic ledger'

/** Nobody can own an address that ends so. */
export const ACCOUNT = { name: 'Release Smoke', address: 'owner@release-smoke.invalid' }
const TARGET_THREAD = 'stateful-smoke-thread-target'
const OTHER_THREAD = 'stateful-smoke-thread-other'

/** Fills the journey's new store. Its second phase finds it filled, and nothing is written. */
export function seedStatefulSmokeStore(db: Db, now = new Date()): void {
  const settings = new SettingsRepo(db)
  // Has to come before the test for emptiness: a seeded store has an account, messages and a task,
  // and would be refused.
  if (settings.raw(SEEDED_KEY) === '1') return
  if (!isEmpty(db)) throw new Error('Stateful smoke refused to seed a non-empty product store.')
  db.transaction(() => {
    const account = new AccountRepo(db).connect({
      provider: 'microsoft',
      kind: 'primary',
      displayName: 'Synthetic Release Smoke',
      email: ACCOUNT.address,
    })
    new MailMirror(db).upsertMessages(messagesOf(account.id, now))
    const mail = new MailRepo(db)
    // The two threads get different branches, so a filter on BRANCH must leave the target alone.
    mail.setRoute(TARGET_THREAD, { branch: BRANCH, vendor: 'Northwind Synthetic' })
    mail.setRoute(OTHER_THREAD, { branch: 'Other Branch' })
    const triage = new TriageRepo(db)
    // Both get the same category and score, so triage is not what tells them apart.
    for (const threadId of [TARGET_THREAD, OTHER_THREAD]) {
      triage.classify({ threadId, category: 'fyi', urgencyScore: 5, confidence: 1, reasoning: SEED_NOTE })
    }
    new TaskRepo(db).create({
      title: TASK_TITLE,
      details: 'Synthetic .invalid task used only by the stateful smoke journey.',
    })
    settings.setRaw(SEEDED_KEY, '1')
  })()
}

/**
 * Adds up four counts, none of which can be negative, so the sum is 0 only when all four tables
 * are empty. A single task gives 0 + 0 + 1 + 0 = 1, and the store is refused.
 */
function isEmpty(db: Db): boolean {
  const rows = db.prepare<[], number>(`
    SELECT (SELECT count(*) FROM account) + (SELECT count(*) FROM message)
         + (SELECT count(*) FROM task) + (SELECT count(*) FROM action)
  `)
  return rows.pluck().get() === 0
}

function messagesOf(accountId: string, now: Date): MessageInput[] {
  // Times count back from now: at 12:00 UTC the target arrived at 11:59 and the other message at
  // 11:58, so the target is the newer.
  const minutesAgo = (minutes: number) => new Date(now.getTime() - minutes * 60_000).toISOString()
  const shared = { accountId, to: [ACCOUNT], cc: [], replyTo: [], isFromMe: false, hasAttachments: false }
  return [
    {
      ...shared,
      id: 'stateful-smoke-message-target',
      threadId: TARGET_THREAD,
      from: { name: 'Synthetic Vendor', address: 'sender@vendor.invalid' },
      subject: TARGET_SUBJECT,
      preview: `Contains the unique ${SEARCH_TERM} search token.`,
      bodyText: TARGET_BODY,
      receivedAt: minutesAgo(1),
      isRead: false,
    },
    {
      ...shared,
      id: 'stateful-smoke-message-other',
      threadId: OTHER_THREAD,
      from: { name: 'Synthetic Other', address: 'sender@other.invalid' },
      subject: OTHER_SUBJECT,
      preview: 'Synthetic control row for exact filtering.',
      bodyText: 'This synthetic control row must not match the unique search token.',
      receivedAt: minutesAgo(2),
      isRead: true,
    },
  ]
}
