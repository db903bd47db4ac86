import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { inBackground } from '@tolvane/core/request-gate.ts'
import type { GraphAuth } from '@tolvane/graph/graph-auth.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { HurriedClock } from '@tolvane/testkit/hurried-clock.ts'
import { expect, test } from 'vitest'
import { buildSource, Roads } from './mail-source.ts'

const TEN_MINUTES_MS = 600_000
const ACCOUNT = { id: 'ana', provider: 'microsoft' } as AccountRow

test('however much is read from Outlook, it is less than 10,000 requests in ten minutes, and the user waits for none', async () => {
  const clock = new HurriedClock()
  const sent: { readonly at: number; readonly forUser: boolean }[] = []
  const fetch = async (url: string | URL | Request) => {
    sent.push({ at: clock.now().getTime(), forUser: String(url).endsWith('/me/messages/read-by-user') })
    return Response.json({})
  }
  const road = new Roads({ fetch, clock }).to(ACCOUNT)
  const client = new GraphClient({ ...road, token: async () => 'token' })
  const sync = inBackground(() => Array.from({ length: 12_000 }, () => client.get('/me/messages')))
  await sync[1000]
  await Promise.all(Array.from({ length: 500 }, () => client.get('/me/messages/read-by-user')))
  await Promise.all(sync)
  const soonest = Math.min(...sent.slice(10_000).map(({ at }, index) => at - sent[index].at))
  expect(soonest).toBeGreaterThan(TEN_MINUTES_MS)
  const forUser = sent.filter((request) => request.forUser)
  expect(forUser[499].at - forUser[0].at).toBe(0)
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
