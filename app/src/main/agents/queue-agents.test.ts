import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { emptyMailbox, receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { AGENT_NAMES, QUEUE_AGENTS } from './queue-agents.ts'

test.each(AGENT_NAMES)('the %s leaves mail alone while its mailbox is not connected', (name) => {
  const db = emptyMailbox()
  const now = new Date().toISOString()
  for (const threadId of ['new', 'judged']) receive(db, { threadId, receivedAt: now })
  new TriageRepo(db).classify({ threadId: 'judged', category: 'needs_reply', urgencyScore: 50, confidence: 1 })
  new TaskRepo(db).create({ title: 'Send the offer', threadId: 'judged', owner: 'Ana', dueAt: '2026-03-02' })
  const accounts = new AccountRepo(db)
  const { queue, queueSize } = QUEUE_AGENTS[name]
  const waiting = queue(db, -1)
  expect(waiting).not.toEqual([])

  accounts.disableAllExcept(accounts.connect({ email: 'other@tolvane.example' }).id)
  expect([queue(db, -1), queueSize(db)]).toEqual([[], 0])

  accounts.connect({ email: 'me@tolvane.example' })
  expect([queue(db, -1), queueSize(db)]).toEqual([waiting, waiting.length])
})
