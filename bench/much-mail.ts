/*
 * Turns plain made-up mail into something heavier and gives it a history. longMail is a lazy
 * generator that makes each body longer with the text of those before it, while judge writes
 * classifications, routes and marks for every second thread that is still unclassified.
 */
import type { Db } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'

/** Each message quotes those before it, up to 4 KB. */
export function* longMail(mail: Iterable<MessageInput>): Generator<MessageInput> {
  let quoted = ''
  for (const message of mail) {
    // The cut falls at the end, so a message keeps its own text and the newest quotes, and the
    // oldest drop out. The quotes follow the order of the mail, whatever thread it belongs to.
    const bodyText = `${message.bodyText}\n\n${quoted}`.slice(0, 4096)
    const blocks = bodyText
      .split('\n\n')
      .map((text) => ({ kind: 'paragraph', spans: [{ kind: 'text', text }] }) as const)
    quoted = bodyText
    yield {
      ...message,
      providerMessageId: message.id,
      providerThreadId: message.threadId,
      bodyText,
      bodyRich: { version: 1, blocks },
    }
  }
}

/** What the agents and the user have made of half of the threads. */
export function judge(db: Db): void {
  const triage = new TriageRepo(db)
  const mail = new MailRepo(db)
  const categories = ['needs_decision', 'needs_reply', 'waiting', 'fyi', 'untracked'] as const
  db.transaction(() => {
    // Only odd places get this far. Place 9 becomes 9 % 5 = 4, untracked, with urgency 9 and the
    // branch Harbour; place 51 becomes needs_reply and is hidden.
    for (const [index, { id }] of mail.unclassifiedThreads(-1, '').entries()) {
      if (index % 2 === 0) continue
      const category = categories[index % 5] ?? 'fyi'
      triage.classify({ threadId: id, category, urgencyScore: index % 100, confidence: 0.9, held: index % 20 === 1 })
      if (index % 9 === 0) mail.setRoute(id, { branch: 'Harbour' })
      if (index % 51 === 0) triage.setHidden(id, new Date().toISOString())
      if (index % 71 === 0) triage.setMarkedUnread(id, new Date().toISOString())
    }
  })()
}
