import { expect, test } from 'vitest'
import type { AgentFailureView } from '#shared/views/agent-runs.ts'
import { type MenuPassReport, menuLoop, menuLoopFailure } from './menu-loop.ts'

const IDS = ['1', '2', '3', '4', '5']
const NO_DRAFT = 'The Drafter could not produce a usable reply draft. Try again.'

const failure = (more: Partial<AgentFailureView>): AgentFailureView => {
  const none = {
    category: 'provider_exit',
    targetIds: [],
    attempted: 1,
    providerWide: false,
    transient: false,
  } as const
  return { ...none, message: 'The provider request failed.', ...more }
}
const clean: MenuPassReport = {
  failed: 0,
  attempted: 1,
  failures: [],
  costCents: null,
  durationMs: 1000,
  limitReached: false,
}
const stumbled: MenuPassReport = { ...clean, failed: 1, failures: [failure({ transient: true })] }
const ownFault: MenuPassReport = { ...clean, failed: 1, failures: [failure({ category: 'item_error' })] }
const signedOut: MenuPassReport = {
  ...clean,
  failed: 1,
  failures: [failure({ providerWide: true })],
  error: 'Sign in again.',
}
const refused: MenuPassReport = {
  ...clean,
  attempted: 0,
  failures: undefined,
  error: 'The Drafter is already running.',
}
const spent: MenuPassReport = {
  ...clean,
  failures: [failure({ category: 'quota', providerWide: true, message: 'Provider usage is exhausted.' })],
  limitReached: true,
}

test.each<[string, readonly MenuPassReport[], readonly string[], string | undefined]>([
  ['one failure', [stumbled], ['1'], undefined],
  [
    'two in a row',
    [stumbled, stumbled],
    IDS,
    '2 failed. Stopped after two provider failures in a row; 3 threads were left undone. Retry from this row menu. · 2.0s',
  ],
  [
    'two in a row, the last but one thread among them',
    [clean, clean, stumbled, stumbled],
    ['3', '4', '5'],
    '2 failed. Stopped after two provider failures in a row; 1 thread was left undone. Retry from this row menu. · 4.0s',
  ],
  [
    'two with a refused thread between them',
    [stumbled, refused, stumbled],
    ['1', '3', '4', '5'],
    '2 failed. Stopped after two provider failures in a row; 2 threads were left undone. Retry from this row menu. · 3.0s',
  ],
  [
    'two with a fault of our own between them',
    [stumbled, ownFault, stumbled],
    IDS,
    '3 failed. Stopped after two provider failures in a row; 2 threads were left undone. Retry from this row menu. · 3.0s',
  ],
  ['two with a good one between them', [stumbled, clean, stumbled], ['1', '3'], undefined],
  ['a provider that nobody is signed in to', [clean, signedOut], ['2', '3', '4', '5'], 'Sign in again.'],
  ['a spent quota', [clean, spent], ['2', '3', '4', '5'], undefined],
])('a loop ends, or goes on, after %s', (_case, reports, remainingIds, sentence) => {
  const loop = menuLoop(IDS, reports)
  expect(loop.remainingIds).toEqual(remainingIds)
  expect(loop.stop).toBe(remainingIds.includes('5'))
  if (sentence) expect(menuLoopFailure(loop, NO_DRAFT)).toBe(sentence)
})

test('what is said of a loop that went to its end', () => {
  const says = (reports: readonly MenuPassReport[], fallback?: string) =>
    menuLoopFailure(menuLoop(IDS.slice(0, reports.length), reports), fallback)
  expect(says([clean, clean])).toBeUndefined()
  expect(says([clean], NO_DRAFT)).toBe(NO_DRAFT)
  expect(says([clean, stumbled])).toBe('1 failed. Retry from this row menu. · 2.0s')
  expect(says([stumbled, stumbled])).toBe('2 failed. Retry from this row menu. · 2.0s')
  expect(says([refused, stumbled])).toBe('The Drafter is already running.')
})

test('what the passes cost, took and left', () => {
  const priced = { ...clean, costCents: 1.25 }
  expect(menuLoop(IDS, [clean, clean]).meta).toBe(' · 2.0s')
  expect(menuLoop(IDS, [priced, spent])).toMatchObject({
    reason: 'Provider usage is exhausted.',
    meta: ' · 1.25¢ · 2.0s · stopped early: the subscription has no usage left right now, the rest resumes later',
  })
})
