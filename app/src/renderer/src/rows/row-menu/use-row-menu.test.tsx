import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { type RowMenu, useRowMenu } from './use-row-menu.tsx'

let bridge: FakeBridge
let menu: RowMenu
const onChanged = vi.fn()

function View() {
  menu = useRowMenu({ onChanged })
  return <>{menu.overlays}</>
}

beforeEach(() => {
  vi.useFakeTimers()
  onChanged.mockClear()
  bridge = new FakeBridge({ agentActivity: () => [] })
  vi.stubGlobal('tolvane', bridge.tolvane)
  render(<View />)
})
afterEach(() => void vi.useRealTimers())

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const bar = () => screen.queryByRole('group')
const press = (name: string) => act(async () => fireEvent.click(screen.getByRole('button', { name })))

test('work shows how it goes once it has lasted a moment', async () => {
  const work = Promise.withResolvers<void>()
  let say = (_note: string) => {}
  act(
    () =>
      void menu.busyWhile((tell) => {
        say = tell
        return work.promise
      }),
  )
  await pass(249)
  expect(bar()).toBeNull()
  await pass(1)
  expect(bar()?.getAttribute('aria-label')).toBe('Action progress')
  expect(screen.getByRole('status').textContent).toBe('Working…')
  act(() => say('2 of 6'))
  expect(screen.getByRole('status').textContent).toBe('2 of 6')
  await pass(12_000)
  expect(bar()?.textContent).toBe('2 of 6 · 12s')

  act(() => menu.report('6 reviewed.'))
  expect(bar()?.textContent).toBe('6 reviewed.Dismiss')
  expect(onChanged).not.toHaveBeenCalled()
  work.resolve()
  await pass(0)
  expect(onChanged).toHaveBeenCalledTimes(1)
  await press('Dismiss')
  expect(bar()).toBeNull()
})

test('a run is undone from its last change to its first, and again after a refusal', async () => {
  await act(
    async () =>
      void (await menu.run(
        ['x', 'y', 'z'],
        async (id) => `undo ${id}`,
        (count) => `${count} closed.`,
      )),
  )
  expect(bar()?.textContent).toBe('3 closed.UndoDismiss')
  bridge.answers.undoAction = (id) => {
    if (id === 'undo y') throw new Error('It was sent.')
  }
  await press('Undo')
  expect(bridge.calls('undoAction').flat()).toEqual(['undo z', 'undo y'])
  expect(screen.getByRole('alert').textContent).toBe('It was sent.')
  bridge.answers.undoAction = () => {}
  await press('Undo')
  expect(bridge.calls('undoAction').flat().slice(2)).toEqual(['undo z', 'undo y', 'undo x'])
  expect(bar()).toBeNull()
  expect(onChanged).toHaveBeenCalledTimes(3)
})

test('a failure is shown, or left to the view that asked for that', async () => {
  const fail = () => Promise.reject(new Error('The model did not answer.'))
  await act(() => menu.busyWhile(fail, { feedback: 'caller' }))
  expect(bar()).toBeNull()
  await act(() => menu.busyWhile(fail))
  expect(bar()?.getAttribute('aria-label')).toBe('Action failed')
  expect(menu).toMatchObject({ busy: false, feedbackVisible: true })
})

test('the focus goes back to where it came from when the bar goes', async () => {
  const row = document.body.appendChild(document.createElement('button'))
  row.focus()
  act(() => menu.report('1 closed.'))
  screen.getByRole('button', { name: 'Dismiss' }).focus()
  await press('Dismiss')
  expect(document.activeElement).toBe(row)
  row.remove()
})

test('a short piece of work ends nothing of a longer one', async () => {
  const replies = Promise.withResolvers<void>()
  const work = (say: (note: string) => void) => {
    say('Writing replies… 2 of 6')
    return replies.promise
  }
  act(() => void menu.busyWhile(work))
  await pass(1000)
  await act(() => menu.busyWhile(async (say) => say('Adding a task…'), { feedback: 'caller' }))
  expect(menu.busy).toBe(true)
  expect(screen.getByRole('status').textContent).toBe('Writing replies… 2 of 6')
  replies.resolve()
  await pass(0)
  expect(menu.busy).toBe(false)
  expect(bar()).toBeNull()
})
