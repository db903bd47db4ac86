import type { AvailabilityReport, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { LimitExhaustedError, SignedOutError } from '@tolvane/providers/provider-errors.ts'
import { expect, test } from 'vitest'
import { sharedProviderCheck, syntheticBriefProviderCheck, syntheticProviderCheck } from './provider-checks.ts'

/** A route that answers so. */
function routeSaying(answer: unknown, report: AvailabilityReport = { available: true }): ProviderAdapter {
  return {
    id: 'codex-cli',
    kind: 'cli',
    model: 'codex-cli',
    available: async () => report,
    async complete() {
      if (answer instanceof Error) throw answer
      return { value: answer } as never
    },
  }
}

const EXPIRED = 'The sign-in has expired.'

const numbered = (...numbers: unknown[]) => ({ classifications: numbers.map((thread) => ({ thread })) })

test.each<[unknown, string]>([
  [numbered(4, 1, 3, 2), 'Codex completed a four-item synthetic batch.'],
  [numbered(1, 1, 2, 3), 'The provider omitted or duplicated synthetic batch items.'],
  [numbered(1, 2, 3, 4, 4), 'The provider omitted or duplicated synthetic batch items.'],
  [{ classifications: [null, 1] }, 'The provider omitted or duplicated synthetic batch items.'],
  [null, 'The provider omitted or duplicated synthetic batch items.'],
  [
    new LimitExhaustedError('codex-cli', ''),
    'Provider usage is exhausted. Work already finished was kept; remaining items were not attempted.',
  ],
  [new Error('Dear Ana'), 'Processing failed for these items. They remain pending.'],
])('a check of a route that answers %j', async (answer, message) => {
  const ok = message.startsWith('Codex')
  expect(await syntheticProviderCheck(routeSaying(answer))).toEqual({ ok, message })
})

test.each<[unknown, boolean]>([
  [{ narrative: 'One thing waits.', decisions_note: '' }, true],
  [{ narrative: ' ', decisions_note: 'One' }, false],
  [{ narrative: 'One thing waits.' }, false],
])('a check of a route that writes the brief %j', async (answer, ok) => {
  expect(await syntheticBriefProviderCheck(routeSaying(answer))).toMatchObject({ ok })
})

test('a sign-in that a call has shown to be expired is the reason that the route gives', async () => {
  const route = routeSaying(new SignedOutError('codex-cli', 'Dear Ana', { transient: false }))
  const reports = [{ available: true }, { available: false, reason: EXPIRED }]
  route.available = async () => reports.shift() ?? { available: true }
  expect(await syntheticProviderCheck(route)).toEqual({ ok: false, message: EXPIRED })
})

test.each([
  [EXPIRED, EXPIRED],
  [undefined, 'The provider is unavailable. Check its connection before retrying.'],
])('a route that is not there for the reason "%s" is not asked', async (reason, message) => {
  const route = routeSaying(new Error('asked'), { available: false, reason })
  expect(await syntheticProviderCheck(route)).toEqual({ ok: false, message })
})

test('all who ask while a check runs share it, and the next one is new, also after a failure', async () => {
  const checks = [Promise.withResolvers<never>(), Promise.withResolvers<never>()]
  let started = 0
  const check = sharedProviderCheck(() => checks[started++]?.promise ?? Promise.reject(new Error('Too many.')))
  const route = routeSaying(null)
  const both = Promise.allSettled([check(route), check(route)])
  checks[0]?.reject(new Error('spawn failed'))
  expect(await both).toMatchObject([{ reason: { message: 'spawn failed' } }, { reason: { message: 'spawn failed' } }])
  checks[1]?.resolve({ ok: true, message: '' } as never)
  expect(await check(route)).toMatchObject({ ok: true })
  expect(started).toBe(2)
})
