/*
 * Runs the recovery panel against a fake bridge and a fake clock, so that polls and message
 * timeouts happen only when a test moves the time on. The history answers with two open failures
 * and one resolved. Tests replace an answer, or hold a call open, to bring about a failure, an
 * emptied list or a press during other work. `show` renders and lets the first load settle, so it
 * has to come before any query.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import { AgentRecovery, type AgentRecoveryProps } from './AgentRecovery.tsx'

const failure: AgentFailureIncidentView = {
  id: 'i1',
  agent: 'reviewer',
  trigger: 'background',
  mode: 'queue',
  forceDraft: false,
  provider: 'codex-cli',
  category: 'quota',
  targetIds: ['t1', 't2', 't3'],
  attempted: 5,
  untouched: 0,
  occurrences: 1,
  firstAt: '',
  lastAt: '',
  resolvedAt: null,
}
const nudge = {
  ...failure,
  id: 'i2',
  agent: 'chaser',
  category: 'provider_exit',
  targetIds: ['k1'],
  untouched: 2,
} as const
const onChanged = vi.fn()
const heard = vi.fn()

let bridge: FakeBridge

beforeEach(() => {
  vi.useFakeTimers()
  // `onChanged` and `heard` are shared by the whole module. Without this their counts would carry
  // over from one test to the next.
  vi.clearAllMocks()
  bridge = new FakeBridge({
    agentFailureHistory: () => [
      { ...nudge, occurrences: 4 },
      failure,
      { ...nudge, id: 'i3', resolvedAt: '2026-03-29' },
    ],
    dismissAgentFailure: () => {},
    retryFailedItems: () => ({ completed: 2, failed: 1, untouched: 4, note: 'Ask again.' }),
    checkAiProvider: () => ({ ok: true, message: 'Codex completed a four-item synthetic batch.' }),
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
  window.addEventListener('tolvane:agent-failure-change', heard)
})
afterEach(() => {
  vi.useRealTimers()
  window.removeEventListener('tolvane:agent-failure-change', heard)
})

/**
 * The async variant also lets promises settle between timers, and `act` applies the state changes
 * that follow from them.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const show = async (props: AgentRecoveryProps = {}) => {
  render(<AgentRecovery onChanged={onChanged} {...props} />)
  await pass(0)
}
const button = (name: string) => screen.getByRole('button', { name })
const press = (name: string) => act(async () => fireEvent.click(button(name)))
const rows = () => [...document.querySelectorAll('.agent-failure__text')].map((row) => row.textContent)

test('each failure is told in a line, with the ids that it concerns', async () => {
  await show({ showResolved: true })
  expect(rows()).toEqual([
    'chaser: Provider request failed · 5 attempted, 2 untouched · repeated 4 times',
    'reviewer: Usage limit reached · 5 attempted',
    'chaser: Provider request failed · 5 attempted, 2 untouched · resolved',
  ])
  // The word follows the agent and the number follows `targetIds`: one task for the chaser, three
  // threads for the reviewer.
  const ids = [...document.querySelectorAll('summary')].map(({ textContent }) => textContent)
  expect(ids).toEqual(['1 saved task ID', '3 saved thread IDs', '1 saved task ID'])
  // Three rows but two buttons, because a resolved failure can’t be retried.
  expect(screen.getAllByRole('button', { name: 'Retry failed items' })).toHaveLength(2)
})

test('a retry tells the counts, the view and the rest of the window', async () => {
  await show({ agents: ['reviewer'] })
  // The retry stays open, so the dismissal below is pressed while the panel is busy and must not
  // reach the bridge.
  const held = bridge.hold('retryFailedItems')
  await press('Retry failed items')
  await press('Dismiss reviewer failure without retrying')
  expect(bridge.calls('dismissAgentFailure')).toEqual([])
  // Set before the retry is answered, so that the reload after it finds an empty list.
  bridge.answers.agentFailureHistory = () => []
  await act(async () => held[0]?.answer({ completed: 2, failed: 1, untouched: 4, note: 'Ask again.' }))
  // Longer than the 8 seconds after which a compact panel drops its message. This one is not
  // compact and must keep it.
  await pass(20_000)
  expect(screen.getByRole('status').textContent).toBe(
    'Retried 3 pending items: 2 finished, 1 failed; 4 left untouched. Ask again.',
  )
  expect(rows()).toEqual([])
  // One retry gives one call to the parent and one window event. The blocked dismissal adds none.
  expect([onChanged, heard].map(({ mock }) => mock.calls.length)).toEqual([1, 1])
})

test('a check changes nothing, and a refused call has a sentence of its own', async () => {
  await show({ agents: ['reviewer'] })
  await press('Check AI provider')
  expect(screen.getByRole('status').textContent).toBe('Codex completed a four-item synthetic batch.')
  bridge.answers.dismissAgentFailure = () => {
    throw new Error('SQLITE_BUSY')
  }
  await press('Dismiss reviewer failure without retrying')
  expect(screen.getByRole('status').textContent).toBe('Could not dismiss this failure.')
  // Neither the check nor the failed dismissal has changed a failure, so the window hears of
  // neither.
  expect(heard).not.toHaveBeenCalled()
})

test('on a screen with other work it is there only while it has something to say', async () => {
  await show({ compact: true, agents: ['reviewer'] })
  // The child selectors matter: each row has a `summary` of its own for its ids.
  const summary = () => document.querySelector('.agent-recovery > details > summary')?.textContent
  expect(summary()).toBe('1 agent run needs attention')
  const { answers } = bridge
  const list = answers.agentFailureHistory
  answers.agentFailureHistory = () => {
    throw new Error('No store.')
  }
  // Exactly one polling interval, so the poll meets the answer that throws.
  await pass(15_000)
  expect(summary()).toBe('Could not load agent failures')
  expect(rows()).toHaveLength(1) // what was known stays
  answers.agentFailureHistory = list
  await press('Retry loading failures')
  expect(summary()).toBe('1 agent run needs attention')

  answers.agentFailureHistory = () => []
  await press('Dismiss reviewer failure without retrying')
  // The list is empty by now, and only the message about the dismissal keeps the panel there. Once
  // its 8 seconds are over, nothing is drawn.
  expect(summary()).toBe('Agent recovery complete')
  await pass(8000)
  expect(summary()).toBeUndefined()
})
