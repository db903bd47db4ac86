/*
 * Checks the navigation hook against the window's own history and address. A test mounts the hook
 * as a window would begin, moves from inside with go, or from outside with step, and compares the
 * view and its focus. The address and the state of the history entry outlast a mounted hook, so
 * mounting a second one in the same test shows what a reload or a new window would find.
 */
import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { ALL_VIEW_IDS } from '../../window/view-ids.ts'
import { navigationViewFromHash } from './navigation.ts'
import { useNavigation } from './use-navigation.ts'

// Also clears the state of the entry, or the focus of the test before would be read again. Older
// entries stay in the history, so the tests count their steps from here.
beforeEach(() => window.history.replaceState(null, '', '/'))

function open(hasNoMailbox = false) {
  const { result, rerender } = renderHook((hasNone: boolean) => useNavigation(hasNone), { initialProps: hasNoMailbox })
  const place = () => {
    const { view, triageFocus, mailRouteFocus } = result.current
    // Mail keeps its focus in a field of its own, which holds its value while other views are
    // shown. It is therefore read for mail only.
    return [view, view === 'mail' ? mailRouteFocus : triageFocus]
  }
  const go: typeof result.current.navigate = (view, focus) => act(() => result.current.navigate(view, focus))
  const step = (move: () => void) =>
    act(async () => {
      // Back, forward and a new hash all end in popstate, but later. Listening first makes sure
      // that the event isn't missed.
      const moved = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }))
      move()
      await moved
    })
  return { result, rerender, place, go, step }
}

test.each([
  ['#cal', 'cal'],
  ['cal', 'cal'],
  ['#Cal', undefined],
  ['#cal/2', undefined],
  ['#missing', undefined],
  ['', undefined],
])('the address %j names %s', (hash, view) => {
  expect(navigationViewFromHash(hash, ALL_VIEW_IDS)).toBe(view)
})

test('back and forward bring the view and what was shown of it', async () => {
  const { place, go, step } = open()
  go('triage', 'needs_reply')
  go('cal')
  expect(place()).toEqual(['cal', undefined])
  await step(() => window.history.back())
  expect(place()).toEqual(['triage', 'needs_reply'])
  go('triage', 'waiting')
  await step(() => window.history.back())
  expect(place()).toEqual(['triage', 'needs_reply']) // both entries have the same address
  go('mail')
  // A push cuts off what lay ahead, so cal and waiting are gone. What is left is the start,
  // needs_reply and mail, and two steps back reach the start.
  await step(() => window.history.go(-2)) // to where the window began, whose address names no view
  expect(place()).toEqual(['triage', undefined])
})

test('only a move to another place makes a history entry, and the query of the address stays', () => {
  window.history.replaceState(null, '', '/?look=dark')
  const { place, go } = open()
  const entries = vi.spyOn(window.history, 'pushState')
  go('mail', 'vendor:Acme')
  go('mail', 'vendor:Acme')
  expect(entries).toHaveBeenCalledTimes(1)
  go('mail', 'vendor:Bolt')
  go('mail')
  // Acme, Bolt and mail without a focus make three entries; the second Acme made none.
  expect(entries).toHaveBeenCalledTimes(3)
  expect(window.location.href).toMatch(/\?look=dark#mail$/)
  expect(place()).toEqual(['mail', ''])
})

test('going to the mail view again shows all its mail, although the address stays the same', () => {
  const { result, place, go } = open()
  go('mail')
  act(() => result.current.setMailRouteFocus('branch:Lyon'))
  expect(place()).toEqual(['mail', 'branch:Lyon'])
  // The route chosen by the view was kept in the entry, so a move without a focus differs from it
  // and gets an entry of its own.
  go('mail')
  expect(place()).toEqual(['mail', ''])
})

test('back leads to the route that the mail view showed last', async () => {
  const { result, place, go, step } = open()
  go('mail', 'branch:Lyon')
  // Rewrites the focus in the current entry and adds none, so Back from settings finds Oslo where
  // Lyon was.
  act(() => result.current.setMailRouteFocus('branch:Oslo'))
  go('settings')
  await step(() => window.history.back())
  expect(place()).toEqual(['mail', 'branch:Oslo'])
})

test('a focus that means nothing to the view is dropped', () => {
  const { place, go } = open()
  go('triage', 'branch:Lyon')
  expect(place()).toEqual(['triage', undefined])
  go('mail', 'needs_reply')
  // For mail a dropped focus becomes the empty one, which stands for all mail; for Triage it
  // becomes undefined.
  expect(place()).toEqual(['mail', ''])
})

test('a reload keeps the place', () => {
  open().go('triage', 'waiting')
  expect(open().place()).toEqual(['triage', 'waiting'])
})

test('an address set from outside is followed, unless it names no view', async () => {
  const { place, go, step } = open()
  go('triage', 'waiting')
  await step(() => window.location.assign('#brief'))
  expect(place()).toEqual(['brief', undefined])
  await step(() => window.location.assign('#nowhere'))
  expect(place()).toEqual(['brief', undefined])
})

test('an address from outside can name a focus, which then stands where all others do', async () => {
  const { result, place, go, step } = open()
  go('triage', 'fyi')
  // The focus moves from the address into the state of the same entry, which leaves #triage. One
  // step back is therefore enough to reach fyi.
  await step(() => window.location.assign('#triage/all'))
  expect(place()).toEqual(['triage', 'all'])
  expect(window.location.hash).toBe('#triage')
  await step(() => window.history.back())
  expect(place()).toEqual(['triage', 'fyi'])
  // Decoded, the focus is "all/a/b=". The tab ends at the first slash, and the rest is the thread
  // with its own slash.
  await step(() => window.location.assign('#triage/all/a%2Fb%3D'))
  expect(place()).toEqual(['triage', 'all'])
  expect(result.current.triageThread).toBe('a/b=')

  window.history.replaceState(null, '', '#triage/waiting')
  expect(open().place()).toEqual(['triage', 'waiting']) // a new window
  // A percent sign without two hex digits after it makes decodeURIComponent throw, so the text is
  // kept as it is.
  window.history.replaceState(null, '', '#triage/all/50%')
  expect(open().result.current.triageThread).toBe('50%') // written by hand
})

test('without a mailbox a new window shows Setup, and one that was sent to a view stays there', () => {
  const { rerender, place, go } = open()
  expect(place()).toEqual(['triage', undefined])
  // Setup is applied without a change of address. The hash still names no view, and only the state
  // of the hook remembers where the window is.
  rerender(true)
  expect(place()).toEqual(['setup', undefined])
  rerender(false)
  expect(place()).toEqual(['setup', undefined]) // its last steps come after the mailbox is there
  go('log')
  // The address names log by now, and that outweighs the missing mailbox.
  expect(open(true).place()).toEqual(['log', undefined])
})
