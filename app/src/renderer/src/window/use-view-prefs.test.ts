/*
 * Checks how a view's own copy of the preferences, the memory of the window and the store stay in
 * step. The fake bridge plays the background process over one stored object. Tests mount views
 * with visit and let answers arrive with settle, so what is expected before settle is what the
 * user sees first.
 */
import { act, renderHook } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { ViewPrefs } from '#shared/views/preferences.ts'

let fake: FakeBridge
let stored: ViewPrefs
/** Mounts one more view in the same window. */
let visit: () => { readonly current: ReturnType<typeof import('./use-view-prefs.ts').useViewPrefs> }

beforeEach(async () => {
  // A tab set on purpose, so that a stored value can be told from a default.
  stored = { ...DEFAULT_VIEW_PREFS, triageTab: 'waiting' }
  fake = new FakeBridge({
    viewPrefs: () => stored,
    setViewPrefs: (change) => {
      stored = { ...stored, ...change }
      return stored
    },
  })
  vi.stubGlobal('tolvane', fake.tolvane)
  vi.resetModules() // what a window remembers begins anew
  // Imported only after the reset, since a static import would share the last known preferences
  // between tests.
  const { useViewPrefs } = await import('./use-view-prefs.ts')
  visit = () => renderHook(useViewPrefs).result
})
afterEach(() => vi.unstubAllGlobals())

/**
 * Lets answers that are due arrive and React draw what they change.
 */
const settle = () => act(async () => {})

test('a view waits for the first read, and a later one starts with what is known', async () => {
  const first = visit()
  expect(first.current.prefs).toBeUndefined()
  await settle()
  expect(first.current.prefs?.triageTab).toBe('waiting')
  const second = visit()
  const shown = second.current.prefs
  expect(shown?.triageTab).toBe('waiting')
  await settle()
  // The second view does read again, but an equal answer keeps the object that is shown.
  expect(second.current.prefs).toBe(shown) // the same object: nothing is loaded twice
})

test('a change made before the first read holds over it', async () => {
  // Keeps the read open until the test answers it.
  const reads = fake.hold('viewPrefs')
  const view = visit()
  act(() => view.current.update({ mailRailHidden: true }))
  // There is nothing to change yet, so the change waits in the view and is laid over the answer.
  expect(view.current.prefs).toBeUndefined()
  reads[0]?.answer({ ...DEFAULT_VIEW_PREFS, triageTab: 'fyi' })
  await settle()
  expect(view.current.prefs).toMatchObject({ mailRailHidden: true, triageTab: 'fyi' })
  expect(stored.mailRailHidden).toBe(true)
})

test('a change that can’t be stored shows until the next visit', async () => {
  const view = visit()
  await settle()
  fake.answers.setViewPrefs = () => {
    throw new Error('The disk is full.')
  }
  act(() => view.current.update({ triageTab: 'all' }))
  await settle()
  expect(view.current.prefs?.triageTab).toBe('all')
  const next = visit()
  await settle()
  // The next view begins with the unsaved "all"; its own read then brings back "waiting", which
  // the store never lost.
  expect(next.current.prefs?.triageTab).toBe('waiting')
})

test('a first read that fails leaves the defaults, with what was changed meanwhile', async () => {
  const reads = fake.hold('viewPrefs')
  const view = visit()
  act(() => view.current.update({ calendarMode: 'week' }))
  reads[0]?.fail('The local store is not open.')
  await settle()
  // The stored tab "waiting" was never read, so the default one shows.
  expect(view.current.prefs).toEqual({ ...DEFAULT_VIEW_PREFS, calendarMode: 'week' })
})
