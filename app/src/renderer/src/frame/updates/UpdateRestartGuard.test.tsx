/*
 * Plays the other side of the bridge for the restart guard: it pushes prepare and release
 * requests, then looks at the notice, the frozen window, the answers and the stored record. A
 * request id ties these together, since the guard follows one request at a time and ignores the
 * release of another. Tests that register a save end it themselves, because the registration
 * outlives the rendered window.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isPreparingUpdate, registerUpdateSave } from '../../window/updates/update-restart.ts'
import { UpdateRestartGuard } from './UpdateRestartGuard.tsx'

const RECORD = 'tolvane:update-resume'
let fake: FakeBridge
const pressed = vi.fn()

beforeEach(() => {
  fake = new FakeBridge()
  vi.stubGlobal('tolvane', fake.tolvane)
  localStorage.clear()
  // The last test puts a draft's id into the address, which would keep other tests from getting a
  // record.
  window.history.replaceState(null, '', '/')
  // In the capture phase the window hears a key before any element does, so a key that `pressed`
  // misses has reached no element's handler either.
  window.addEventListener('keydown', pressed, true)
  pressed.mockClear()
})
afterEach(() => {
  cleanup()
  window.removeEventListener('keydown', pressed, true)
  vi.unstubAllGlobals()
})

function openWindow() {
  render(
    <>
      <UpdateRestartGuard accountId="ana@example.com" />
      <input aria-label="Search" />
    </>,
  )
  screen.getByLabelText('Search').focus()
}
const prepare = (id = 'u1') => act(async () => fake.push('prepareUpdateRestart', { id, version: '0.3.0' }))
const release = (id: string) => act(async () => fake.push('releaseUpdateRestart', id))
const answers = () => fake.calls('finishUpdatePreparation')
const notice = () => screen.queryByRole('status')?.textContent

test('the window stands still until its drafts are saved, and is as it was when nothing comes of it', async () => {
  // Kept open by hand, so that the window can be examined in the middle of saving.
  const save = Promise.withResolvers<boolean>()
  const endSaving = registerUpdateSave(() => save.promise)
  openWindow()
  const search = document.activeElement
  await prepare()
  // Comes while `u1` is under way and is ignored, which is why only `u1` is answered below.
  await prepare('u2')
  expect(notice()).toBe('Saving your drafts before restarting…')
  expect([isPreparingUpdate(), search?.closest('[inert]') !== null]).toEqual([true, true])
  expect(document.activeElement).toBe(screen.getByRole('status'))
  // `fireEvent` gives false when the default action was prevented, so Tab can't move the focus
  // away either.
  for (const key of ['k', 'Enter', 'Tab']) expect(fireEvent.keyDown(screen.getByRole('status'), { key })).toBe(false)
  expect(pressed).not.toHaveBeenCalled()

  await act(async () => save.resolve(true))
  expect(notice()).toBe('Drafts saved. Restarting TolvaneMail…')
  expect(answers()).toEqual([['u1', true]])
  expect(JSON.parse(localStorage.getItem(RECORD) ?? '')).toMatchObject({
    version: '0.3.0',
    accountId: 'ana@example.com',
  })

  // Not the request being followed, so the window stays frozen.
  await release('u2')
  expect(isPreparingUpdate()).toBe(true)
  await release('u1')
  expect([isPreparingUpdate(), notice(), localStorage.getItem(RECORD)]).toEqual([false, undefined, null])
  expect(document.activeElement).toBe(search)
  fireEvent.keyDown(search as Element, { key: 'k' })
  expect(pressed).toHaveBeenCalledOnce()
  endSaving()
})

test('a draft that can’t be saved is said, and one that is saved too late says nothing', async () => {
  const saves = [Promise.resolve(false), Promise.withResolvers<boolean>()] as const
  const left: (() => Promise<boolean>)[] = [() => saves[0], () => saves[1].promise]
  // The first request gets the failed save, the second the one that is still open.
  const endSaving = registerUpdateSave(() => left.shift()?.() ?? Promise.resolve(true))
  openWindow()
  await prepare()
  expect(answers()).toEqual([['u1', false]])
  // A failed save is answered with false but thaws nothing. The window waits for the release.
  expect(notice()).toBe('Saving your drafts before restarting…')
  await release('u1')
  await prepare('u2')
  await release('u2')
  // By now `u2` has been released and its id is no longer the current one, so the late success
  // sends no second answer.
  await act(async () => saves[1].resolve(true))
  expect(answers()).toHaveLength(1)
  endSaving()
})

test('a draft’s own window leaves no place to come back to', async () => {
  window.history.replaceState(null, '', '/?compose=d1')
  openWindow()
  await prepare()
  expect(answers()).toEqual([['u1', true]])
  expect(localStorage.getItem(RECORD)).toBeNull()
})
