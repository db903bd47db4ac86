/*
 * Follows the status line through a run and its endings, on a fake clock. The bridge works out its
 * activity from `phase` at each call, so a test moves the run on by assigning that variable and
 * letting time pass.
 */
import { act, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentActivity, AgentPhase } from '#shared/views/agents.ts'
import { DraftingStatus, type DraftingStatusProps } from './DraftingStatus.tsx'

/**
 * Null means that no agent is running.
 */
let phase: AgentPhase | null
const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

beforeEach(() => {
  vi.useFakeTimers()
  phase = null
  // All three agents share the phase, and the reviewer comes first, so the component has to pick
  // its run by name and not by place.
  const run = (agent: string): AgentActivity => ({
    agent,
    trigger: 'you',
    phase: phase ?? 'reading',
    done: 0,
    total: 1,
    subject: null,
    startedAt: '2026-03-02T08:30:00.000Z',
    changedAt: '2026-03-02T08:30:00.000Z',
  })
  const bridge = new FakeBridge({
    agentActivity: () => (phase ? [run('reviewer'), run('drafter'), run('tasker')] : []),
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => vi.useRealTimers())

const steps = () => [...document.querySelectorAll<HTMLElement>('[data-step]')].map(({ dataset }) => dataset.step)

test('it follows the run, and begins anew with the next', async () => {
  const show = (props: DraftingStatusProps) => <DraftingStatus {...props} />
  // The fake clock answers here too, so the elapsed time depends only on `pass`.
  const startedAt = Date.now()
  const { rerender } = render(show({ state: 'working', startedAt }))
  await pass()
  expect(screen.getByRole('status').textContent).toBe('Starting the Drafter')
  expect(steps()).toEqual(['current', 'pending', 'pending'])
  const seen: string[] = []
  // Assigns the outer `phase` and declares no new one. That is how the bridge gets to see each
  // value.
  for (phase of ['reading', 'thinking', 'saving', 'finished'] as const) {
    await pass(1000)
    seen.push(`${screen.getByRole('status').textContent}: ${steps().join(' ')}`)
  }
  // `thinking` is step 1, so step 0 is complete and step 2 pending. `saving` and `finished` are
  // both step 2, which is why the last two lines agree.
  expect(seen).toEqual([
    'Drafter is reading the thread: current pending pending',
    'Drafter is composing the reply: complete current pending',
    'Saving the draft: complete complete current',
    'Saving the draft: complete complete current',
  ])
  // Four rounds of 1000 ms since `startedAt`.
  expect(screen.getByText('4s')).toBeTruthy()

  rerender(show({ state: 'success', startedAt }))
  expect(document.body.textContent).toBe('✓Draft ready for review. Nothing was sent.')
  phase = null
  // Checked without any time passing: the phase of the earlier run must be gone at once. No
  // `startedAt` is given, so no time stands in the text.
  rerender(show({ state: 'working' }))
  expect(document.body.textContent).toBe('Starting the DrafterRead threadComposeSave draft')
})

test.each<[DraftingStatusProps, string, 'status' | 'alert']>([
  [{ state: 'working', compact: true, agent: 'tasker' }, 'Starting the Tasker', 'status'],
  [{ state: 'neutral', agent: 'tasker' }, 'The Tasker found no commitments in this thread.', 'status'],
  [{ state: 'error' }, 'The Drafter could not prepare this reply.', 'alert'],
  [{ state: 'error', message: 'The store is busy.' }, 'The store is busy.', 'alert'],
])('%o reads as one sentence', async (props, sentence, role) => {
  render(<DraftingStatus {...props} />)
  await pass()
  expect(screen.getByRole(role).textContent).toBe(sentence)
  // The steps are drawn only for work that is not compact. The first case is compact and the
  // others have ended.
  expect(steps()).toEqual([])
})
