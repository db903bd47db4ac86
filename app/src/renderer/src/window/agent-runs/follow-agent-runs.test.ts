import { act, renderHook } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { AgentActivity } from '#shared/views/agents.ts'
import { useAgentActivities } from './use-agent-activities.ts'
import { useAgentActivity } from './use-agent-activity.ts'

const run = (agent: string): AgentActivity => ({
  agent,
  trigger: 'you',
  phase: 'thinking',
  done: 0,
  total: 1,
  subject: null,
  startedAt: '2026-03-29T08:00:00.000Z',
  changedAt: '2026-03-29T08:00:00.000Z',
})

let fake: FakeBridge
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const asked = () => fake.calls('agentActivity').length

beforeEach(() => {
  vi.useFakeTimers()
  fake = new FakeBridge({ agentActivity: () => [] })
  vi.stubGlobal('tolvane', fake.tolvane)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test('the runs are followed every second while there are some, else every five', async () => {
  const { result, unmount } = renderHook(useAgentActivities)
  await pass(4999)
  expect(asked()).toBe(1)
  fake.answers.agentActivity = () => [run('drafter')]
  await pass(1)
  expect(result.current).toEqual([run('drafter')])

  fake.answers.agentActivity = () => {
    throw new Error('offline')
  }
  await pass(1000)
  expect(asked()).toBe(3)
  expect(result.current).toHaveLength(1)
  await pass(4999)
  expect(asked()).toBe(3)
  unmount()
  await pass(10_000)
  expect(asked()).toBe(3)
})

test('when a run has ended, all screens are told to read anew', async () => {
  const refresh = vi.fn()
  window.addEventListener('tolvane:refresh', refresh)
  onTestFinished(() => window.removeEventListener('tolvane:refresh', refresh))
  fake.answers.agentActivity = () => [run('reviewer')]
  renderHook(useAgentActivities)
  await pass(1000)
  expect(refresh).not.toHaveBeenCalled()
  fake.answers.agentActivity = () => [{ ...run('reviewer'), startedAt: '2026-03-29T08:01:00.000Z' }]
  await pass(1000)
  expect(refresh).toHaveBeenCalledTimes(1)
  fake.answers.agentActivity = () => []
  await pass(10_000)
  expect(refresh).toHaveBeenCalledTimes(2)
})

test('one agent is followed while somebody waits for it', async () => {
  fake.answers.agentActivity = () => [run('sorter'), run('drafter')]
  const { result, rerender } = renderHook((agent?: string) => useAgentActivity(agent), { initialProps: 'drafter' })
  await pass(0)
  expect(result.current?.agent).toBe('drafter')
  rerender(undefined)
  expect(result.current).toBeUndefined()
  await pass(5000)
  expect(asked()).toBe(1)
  const held = fake.hold('agentActivity')
  rerender('drafter')
  expect(held).toHaveLength(1)
  expect(result.current).toBeUndefined()
})
