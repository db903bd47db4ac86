import { DEFAULT_PROFILE } from '@tolvane/core/repos/settings/profile.ts'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { expect, test } from 'vitest'
import { AgentMailbox } from '../testing/agent-mailbox.ts'
import { Briefer } from './briefer.ts'

test('what has arrived since yesterday is counted from the user’s midnight', async () => {
  process.env.TZ = 'America/Los_Angeles'
  const mailbox = new AgentMailbox()
  mailbox.judge(mailbox.receive('Tuesday, 11 pm', { receivedAt: '2026-03-04T07:00:00.000Z' }))
  mailbox.judge(mailbox.receive('Wednesday, 1 am', { receivedAt: '2026-03-04T09:00:00.000Z' }))
  const briefer = new Briefer({
    db: mailbox.db,
    journal: mailbox.journal,
    provider: new ApiAdapter({ client: new FakeAnthropic().client }),
    profile: () => DEFAULT_PROFILE,
    now: () => new Date('2026-03-05T14:15:00.000Z'), // Thursday, 6:15 am
  })
  expect((await briefer.generate())?.messagesRead).toBe(1)
})
