import { expect, test } from 'vitest'
import type { AgentActivity } from '#shared/views/agents.ts'
import { agentBarLabel, agentTitle, elapsed, liveSuffix, pickAgentActivity } from './agent-run-text.ts'

const START = '2026-03-29T08:00:00.000Z'
const run: AgentActivity = {
  agent: 'drafter',
  trigger: 'sync',
  phase: 'thinking',
  done: 0,
  total: 1,
  subject: 'Offer',
  startedAt: START,
  changedAt: START,
}

test.each([
  [-500, '0s'],
  [999, '1s'],
  [14_000, '14s'],
  [60_000, '1m 0s'],
  [132_000, '2m 12s'],
  [3_600_000, '60m 0s'],
])('%i ms read %s', (ms, text) => {
  expect(elapsed(ms)).toBe(text)
})

test('a run shows a fraction only where it says something', () => {
  const after = (ms: number) => Date.parse(START) + ms
  expect(agentBarLabel({ ...run, done: 4, total: 25 }, after(32_000))).toBe('Drafter · 4 of 25 · 32s')
  expect(agentBarLabel(run, after(4000))).toBe('Drafter · thinking · 4s')
  expect(agentBarLabel({ ...run, agent: 'summariser', phase: 'reading', total: 0 }, after(0))).toBe(
    'Summariser · reading the thread · 0s',
  )
  expect(agentTitle('vesk')).toBe('Vesk')
})

test('what follows an action in progress', () => {
  expect(liveSuffix(run, 12_000)).toBe(' · thinking · 12s')
  expect(liveSuffix({ ...run, phase: 'finished' }, 9000)).toBe(' · 9s')
  expect(liveSuffix(undefined, 400)).toBe(' · 0s')
})

test('the user’s own run goes before those that nobody waits for', () => {
  const own: AgentActivity = { ...run, trigger: 'you' }
  expect(pickAgentActivity([run, own])).toBe(own)
  expect(pickAgentActivity([run, { ...run, trigger: 'startup' }])).toBe(run)
  expect(pickAgentActivity([])).toBeUndefined()
})
