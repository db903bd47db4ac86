import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import type { GraphAuth } from '@tolvane/graph/graph-auth.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { HurriedClock } from '@tolvane/testkit/hurried-clock.ts'
import { expect, test } from 'vitest'
import { buildSource, Roads } from './mail-source.ts'

const TEN_MINUTES_MS = 600_000
const ACCOUNT = { id: 'ana', provider: 'microsoft' } as AccountRow

test('however much is read from Outlook, it is less than 10,000 requests in ten minutes', async () => {
  const clock = new HurriedClock()
  const times: number[] = []
  const fetch = async () => {
    times.push(clock.now().getTime())
    return Response.json({})
  }
  const road = new Roads({ fetch, clock }).to(ACCOUNT)
  const client = new GraphClient({ ...road, token: async () => 'token' })
  await Promise.all(Array.from({ length: 12_000 }, () => client.get('/me/messages')))
  const soonest = Math.min(...times.slice(10_000).map((time, index) => time - times[index]))
  expect(soonest).toBeGreaterThan(TEN_MINUTES_MS)
})

test.each([
  ['consent-required', new NotSignedInError('microsoft')],
  [
    'available',
    new NotSignedInError('microsoft', new Error('Gave no answer.', { cause: new TypeError('fetch failed') })),
  ],
  ['available', new Error('The sign-in could not be stored.')],
])('sending is %s after: %s', async (send, failure) => {
  const accessToken = () => Promise.reject(failure)
  const clients = { auth: { accessToken } as Partial<GraphAuth> as GraphAuth, google: null }
  const source = buildSource(ACCOUNT, clients, new Roads({ fetch, clock: new HurriedClock() }).to(ACCOUNT))
  expect(await source?.capabilities()).toMatchObject({ send })
})
