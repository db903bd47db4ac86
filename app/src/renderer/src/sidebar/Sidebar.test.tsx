/*
 * Tests the whole sidebar through what a user sees and does. `show` renders it over a fake bridge,
 * which answers with the data below and records its calls. The tests click, type and drag, and
 * then compare the rows, the focus and the calls that were made. As the fake normally answers a
 * mutation with the same layout, most tests check what was sent rather than a changed list. A test
 * that needs another answer replaces it in `bridge.answers`.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { ViewPrefs } from '#shared/views/preferences.ts'
import type { SidebarItem, SidebarSection } from '#shared/views/sidebar.ts'
import { Sidebar, type SidebarProps } from './Sidebar.tsx'

/**
 * A visible row of the triage view without a focus, unless `more` says otherwise. `more` is spread
 * last and so wins.
 */
function row(id: string, label: string, more: Partial<SidebarItem> = {}): SidebarItem {
  return {
    id,
    sectionId: '',
    label,
    position: 0,
    view: 'triage',
    focus: null,
    dot: null,
    meta: null,
    hidden: 0,
    ...more,
  }
}

function section(id: string, title: string, items: SidebarItem[], more: Partial<SidebarSection> = {}): SidebarSection {
  return { id, title, position: 0, collapsed: 0, small: 0, sortMode: 'manual', items, ...more }
}

/**
 * Shared by the tests, so it must not be changed in place. It holds one row whose view leads
 * nowhere, Reports, and one hidden row, Waiting on others.
 */
const LAYOUT = [
  section('views', 'Views', [
    row('mail', 'Mail mirror', { view: 'mail' }),
    row('triage', 'Triage queue'),
    row('old', 'Reports', { view: 'reports' }),
  ]),
  section('awaiting', 'Triage queues', [
    row('a-reply', 'Needs reply', { focus: 'needs_reply' }),
    row('a-dec', 'Needs decision', { focus: 'needs_decision' }),
    row('a-wait', 'Waiting on others', { focus: 'waiting', hidden: 1 }),
  ]),
]
/**
 * The numbers beside the rows come from `counts` in `show`, not from `threads`: Lyon has four
 * threads here and is still drawn without a number.
 */
const ROUTES = {
  branches: [{ name: 'Lyon', threads: 4 }],
  vendors: [
    { name: 'Acme Freight', threads: 9 },
    { name: 'Brick & Sons', threads: 2 },
  ],
}

let bridge: FakeBridge
let prefs: ViewPrefs

// Whatever a test stores or calls must not reach the next one. The storage matters too, because
// the drag hint stays away once it was dismissed there.
beforeEach(() => {
  localStorage.clear()
  prefs = DEFAULT_VIEW_PREFS
  bridge = new FakeBridge({
    sidebarLayout: () => LAYOUT,
    sidebarMutate: () => LAYOUT,
    viewPrefs: () => prefs,
    setViewPrefs: (change) => {
      // A new object each time, so the shared defaults stay as they are.
      prefs = { ...prefs, ...change }
      return prefs
    },
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

/**
 * `more` replaces props for the whole test. What is given to `update` holds for that one render:
 * the next update starts again from the first props.
 */
async function show(more: Partial<SidebarProps> = {}) {
  const onNavigate = vi.fn()
  const props: SidebarProps = {
    view: 'triage',
    focus: undefined,
    onNavigate,
    counts: {
      mail: 1234,
      triage: 0,
      'triage:needs_reply': 3,
      'triage:needs_decision': 12,
      'mail:vendor:Acme Freight': 9,
    },
    accountEmail: 'ana@example.com',
    provider: 'google',
    revision: 0,
    routes: undefined,
    updateNotice: null,
    ...more,
  }
  const { rerender } = render(<Sidebar {...props} />)
  await act(async () => {}) // the first answers
  const update = async (changed: Partial<SidebarProps>) => {
    rerender(<Sidebar {...props} {...changed} />)
    // A change of props may ask the bridge again, so its answers are awaited here as well.
    await act(async () => {})
  }
  return { onNavigate, update }
}

/**
 * The text must match as a whole, so 'Triage queue' doesn't find 'Triage queues'. A row that shows
 * its name field has no such text and isn't found.
 */
const itemNamed = (label: string) => screen.getByText(label).closest<HTMLElement>('[data-item]') as HTMLElement
/**
 * The text of a row is its label and its number without a space: 'Needs reply' with 3 gives 'Needs
 * reply3'.
 */
const currentRows = () => [...document.querySelectorAll('.app-sidebar__row[aria-current]')].map((at) => at.textContent)
const rowsOf = (title: string) =>
  [...screen.getByRole('region', { name: title }).querySelectorAll('.app-sidebar__row')].map((at) => at.textContent)
const chooseFromMenu = async (label: string, item: string) => {
  fireEvent.contextMenu(itemNamed(label))
  await act(async () => fireEvent.click(screen.getByRole('menuitem', { name: item })))
}

test('a row has a count where there is one, and opens what it stands for', async () => {
  const { onNavigate, update } = await show()
  // The triage view has a count of 0, which is not drawn.
  expect(rowsOf('Views')).toEqual(['Mail mirror1,234', 'Triage queue', 'Reports'])
  expect(currentRows()).toEqual(['Triage queue'])
  fireEvent.click(itemNamed('Needs reply'))
  fireEvent.keyDown(itemNamed('Mail mirror'), { key: 'Enter' })
  expect(onNavigate.mock.calls).toEqual([
    ['triage', 'needs_reply'],
    ['mail', undefined],
  ])
  // `onNavigate` is a mock, so the clicks above changed nothing on the page. The current row
  // follows the props alone.
  await update({ focus: 'needs_reply' })
  expect(currentRows()).toEqual(['Needs reply3'])
})

test('a row of a view that is no more does nothing', async () => {
  const { onNavigate } = await show()
  const reports = itemNamed('Reports')
  fireEvent.click(reports)
  fireEvent.keyDown(reports, { key: 'Enter' })
  expect(onNavigate).not.toHaveBeenCalled()
  expect(reports.getAttribute('role')).toBeNull()
  fireEvent.contextMenu(reports)
  expect(screen.queryByRole('menuitem', { name: 'Go here' })).toBeNull()
})

test('the layout is read again on Retry and when it was changed elsewhere', async () => {
  // Replaced before `show`, so that the first reading already fails.
  bridge.answers.sidebarLayout = () => {
    throw new Error('The local store is not open.')
  }
  const { update } = await show({ routes: ROUTES })
  expect(screen.getByRole('alert').textContent).toContain('Could not load sidebar items.')
  // The routes are at hand, yet no section is drawn while the layout is missing.
  expect(screen.queryByRole('region')).toBeNull()

  bridge.answers.sidebarLayout = () => LAYOUT
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Retry' })))
  expect(screen.queryByRole('alert')).toBeNull()
  expect(rowsOf('Views')).toHaveLength(3)
  await update({ revision: 1 })
  // The failed reading, the one after Retry and the one for the new revision.
  expect(bridge.calls('sidebarLayout')).toHaveLength(3)
})

// The last column lists the calls, each as its list of arguments: one rename is a call with one
// argument. Enter with the stored name sends nothing, and neither does Escape after another name
// was typed.
test.each([
  ['Enter', 'Everything', [[{ kind: 'renameItem', itemId: 'mail', label: 'Everything' }]]],
  ['Enter', 'Mail mirror', []],
  ['Escape', 'Everything', []],
])('%s ends the renaming of a row to "%s"', async (key, name, sent) => {
  await show()
  await chooseFromMenu('Mail mirror', 'Rename…')
  const field = screen.getByRole('textbox', { name: 'Row name' })
  expect(document.activeElement).toBe(field)
  fireEvent.input(field, { target: { value: name } })
  // The key moves the focus to the row, and it is the blur of the field that sends the new name.
  await act(async () => fireEvent.keyDown(field, { key }))
  expect(bridge.calls('sidebarMutate')).toEqual(sent)
  // Found by its old label even after a rename, because the fake answers with the unchanged
  // layout.
  expect(document.activeElement).toBe(itemNamed('Mail mirror'))
})

test('a section is edited, sorted and added to through its heading', async () => {
  await show()
  const options = screen.getByRole('button', { name: 'Triage queues options' })
  const choose = async (name: string) => {
    fireEvent.click(options)
    await act(async () => fireEvent.click(screen.getByText(name)))
  }
  // Waiting on others is hidden, so two of the three rows are drawn.
  expect(rowsOf('Triage queues')).toEqual(['Needs reply3', 'Needs decision12'])
  await choose('Edit names and hidden rows')
  // The title comes first, then all rows of the section, now with the hidden one.
  const names = screen.getAllByRole<HTMLInputElement>('textbox').map(({ value }) => value)
  expect(names).toEqual(['Triage queues', 'Needs reply', 'Needs decision', 'Waiting on others'])
  // Views isn't being edited, so its current row keeps its mark.
  expect(currentRows()).toEqual(['Triage queue'])

  const title = screen.getByRole('textbox', { name: 'Section name' })
  fireEvent.input(title, { target: { value: 'Mine' } })
  // The field reports its text when it is left, not with each letter.
  fireEvent.blur(title)
  await choose('By count')
  await choose('Restore 1 hidden')
  await choose('Collapse section')
  fireEvent.click(screen.getByRole('button', { name: 'Add a Mail mirror shortcut to Views' }))
  // Each call has one argument, so `flat` leaves a plain list of mutations in the order they were
  // sent.
  expect(bridge.calls('sidebarMutate').flat()).toEqual([
    { kind: 'patchSection', id: 'awaiting', patch: { title: 'Mine' } },
    { kind: 'patchSection', id: 'awaiting', patch: { sortMode: 'volume' } },
    { kind: 'restoreHidden', sectionId: 'awaiting' },
    { kind: 'patchSection', id: 'awaiting', patch: { collapsed: true } },
    { kind: 'addItem', sectionId: 'views' },
  ])
})

test('the second click of a double click adds nothing, and opens nothing that has moved under it', async () => {
  const { onNavigate } = await show()
  // `detail` is the number of the click in a quick series. A browser counts it, but here it has to
  // be given.
  const click = (target: Element, detail: number) =>
    act(async () => {
      fireEvent.mouseDown(target, { detail })
      fireEvent.click(target, { detail })
    })
  const add = screen.getByRole('button', { name: 'Add sidebar section' })
  await click(add, 1)
  await click(add, 2)
  fireEvent.contextMenu(itemNamed('Needs reply'))
  await click(screen.getByRole('menuitem', { name: 'Hide this row' }), 1)
  // Once a row is hidden, the next one would come up under the pointer. The fake's layout doesn't
  // change, so that row is clicked by name, as the second click of the pair.
  await click(itemNamed('Needs decision'), 2)
  expect(bridge.calls('sidebarMutate').flat()).toEqual([
    { kind: 'addSection' },
    { kind: 'toggleHidden', itemId: 'a-reply' },
  ])
  expect(onNavigate).not.toHaveBeenCalled()
})

test('rows are sorted by name or by count, those without one last', async () => {
  // The counts are 0, 1234, 0 and 3 in this order.
  const items = [row('1', 'b'), row('2', 'C', { view: 'mail' }), row('3', 'a'), row('4', 'd', { focus: 'needs_reply' })]
  bridge.answers.sidebarLayout = () => [
    section('x', 'By name', items, { sortMode: 'alpha' }),
    section('y', 'By count', items, { sortMode: 'volume' }),
  ]
  await show()
  // Upper and lower case sort together; by character code, C would come first.
  expect(rowsOf('By name')).toEqual(['a', 'b', 'C1,234', 'd3'])
  // The two rows without a count keep the order they were given in: b before a.
  expect(rowsOf('By count')).toEqual(['C1,234', 'd3', 'b', 'a'])
})

test('the options of a section are walked through by keys', async () => {
  await show()
  const options = screen.getByRole('button', { name: 'Views options' })
  fireEvent.click(options)
  const menu = screen.getByRole('menu')
  const focusAfter = (key: string) => {
    fireEvent.keyDown(document.activeElement as Element, { key })
    return document.activeElement?.textContent
  }
  expect(document.activeElement?.textContent).toBe('✓Manual order')
  // From the first item, the arrow goes round to the last.
  expect(focusAfter('ArrowUp')).toBe('Remove section')
  expect(focusAfter('ArrowDown')).toBe('✓Manual order')
  focusAfter('End')
  focusAfter('ArrowUp')
  expect(focusAfter('ArrowUp')).toBe('Edit names and hidden rows') // nothing is hidden, so that item is passed over
  // Escape closes the menu and gives the focus back to the button that opened it.
  focusAfter('Escape')
  expect(document.activeElement).toBe(options)
  expect(menu.isConnected).toBe(false)
})

test('whatever is removed by keys, the focus stays in its place', async () => {
  // A deep copy, because the rows and sections are taken out of it in place.
  const left = structuredClone(LAYOUT) as (SidebarSection & { items: SidebarItem[] })[]
  bridge.answers.sidebarMutate = (mutation) => {
    if (mutation.kind === 'removeItem') for (const { items } of left) removeById(items, mutation.itemId)
    if (mutation.kind === 'removeSection') removeById(left, mutation.id)
    return left
  }
  await show()
  const remove = async (label: string) => {
    itemNamed(label).focus()
    await chooseFromMenu(label, 'Remove this row')
    return document.activeElement?.textContent
  }
  // The next row of the section takes the focus.
  expect(await remove('Mail mirror')).toBe('Triage queue')
  expect(await remove('Triage queue')).toBe('Triage queues') // the next heading: what is left of the section leads nowhere
  // No drawn row follows it, so the focus goes to the one before.
  expect(await remove('Needs decision')).toBe('Needs reply3')
  fireEvent.click(screen.getByRole('button', { name: 'Views options' }))
  await act(async () => fireEvent.click(screen.getByText('Remove section')))
  // With the whole section gone, the heading of the next one takes the focus.
  expect(document.activeElement?.textContent).toBe('Triage queues')
})

function removeById(list: { readonly id: string }[], id: string): void {
  const place = list.findIndex((each) => each.id === id)
  // Without the check, an id that isn't found would give -1, and `splice` would take out the last
  // entry.
  if (place >= 0) list.splice(place, 1)
}

test('a mailbox that was disconnected doesn’t look connected', async () => {
  const { update } = await show()
  expect(screen.getByTitle('Gmail connected').textContent).toBe('Gmail connected')
  await update({ needsSignIn: true })
  expect(screen.getByTitle('Gmail needs a new sign-in').textContent).toBe('Not connected')
})

test('one options menu is open at a time, and a press elsewhere closes it', async () => {
  await show()
  // Both events, in the order of a real press: a menu may close on the first and open on the
  // second.
  const press = (element: Element) => {
    fireEvent.mouseDown(element)
    fireEvent.click(element)
  }
  const [views, queues] = screen.getAllByRole('button', { name: / options$/ }) as [HTMLElement, HTMLElement]
  press(views)
  press(queues)
  expect(screen.getByRole('menu', { name: 'Triage queues options' })).toBeTruthy()
  // A press on the button of an open menu closes it. It must not close with the mouse button going
  // down and open again with the click.
  press(queues)
  expect(screen.queryByRole('menu')).toBeNull()
  press(queues)
  fireEvent.mouseDown(document.body)
  expect(screen.queryByRole('menu')).toBeNull()
  // The focus returns to the button whose menu was closed.
  expect(document.activeElement).toBe(queues)
})

test('the list of routes follows the mail, and keeps the choice of the user', async () => {
  const { update } = await show({ routes: ROUTES })
  expect(rowsOf('Routes')).toEqual(['Lyon'])
  await update({ routes: ROUTES, view: 'mail', focus: 'vendor:Acme Freight' })
  // The focus names a vendor, so the list changes from branches to vendors by itself.
  expect(currentRows()).toEqual(['Acme Freight9'])
  // That change wasn't the user's choice, so it isn't stored.
  expect(bridge.calls('setViewPrefs')).toEqual([])
  fireEvent.click(screen.getByRole('button', { name: 'Branches 1' }))
  // A choice of the user wins, though the focus still names a vendor.
  expect(rowsOf('Routes')).toEqual(['Lyon'])
  expect(bridge.calls('setViewPrefs')).toEqual([[{ routeTab: 'branches' }]])
})

test('routes are found, hidden and folded without a change of the stored layout', async () => {
  prefs = { ...DEFAULT_VIEW_PREFS, routeTab: 'vendors' }
  await show({ routes: ROUTES })
  const find = screen.getByRole('searchbox', { name: 'Find a vendor' })
  const typed = vi.fn()
  // Listens on the window to learn which keys the search field lets through.
  window.addEventListener('keydown', typed)
  fireEvent.keyDown(find, { key: 'e' })
  // Spaces around the text and upper case make no difference.
  fireEvent.change(find, { target: { value: ' BRICK ' } })
  expect(rowsOf('Routes')).toEqual(['Brick & Sons'])
  fireEvent.change(find, { target: { value: 'paris' } })
  expect(screen.getByText('No matches')).toBeTruthy()
  fireEvent.change(find, { target: { value: '' } })
  expect(typed).not.toHaveBeenCalled()
  fireEvent.keyDown(find, { key: 'k', ctrlKey: true })
  expect(typed).toHaveBeenCalledOnce() // the palette opens from every field

  await chooseFromMenu('Acme Freight', 'Hide this row')
  await chooseFromMenu('Brick & Sons', 'Hide this row')
  // Both vendors are hidden, which leaves only the branches, so there is nothing to choose
  // between.
  expect(screen.queryByRole('group', { name: 'Route list' })).toBeNull()
  // The number after the title is now that of the one branch.
  expect(screen.getByRole('button', { name: 'Collapse Routes section' }).textContent).toBe('Routes1')
  fireEvent.click(screen.getByRole('button', { name: 'Collapse Routes section' }))
  expect(rowsOf('Routes')).toEqual([])
  expect(prefs).toMatchObject({
    hiddenRouteItems: ['route:vendor:Acme Freight', 'route:vendor:Brick & Sons'],
    collapsedRouteSections: ['routes'],
  })
  // Routes are kept in the view preferences, not in the layout.
  expect(bridge.calls('sidebarMutate')).toEqual([])
})

/** All in one task, and with no data, as a script does it. */
async function drag(held: Element, target: Element): Promise<void> {
  await act(async () => {
    for (const [element, type] of [
      [held, 'dragstart'],
      [target, 'dragover'],
      [target, 'drop'],
      [held, 'dragend'],
    ] as const) {
      // The events must bubble to be heard above the row, and be cancelable because a page accepts
      // a drop by cancelling `dragover`.
      element.dispatchEvent(new Event(type, { bubbles: true, cancelable: true }))
    }
  })
}

test('a dragged row is moved, and Undo brings it back', async () => {
  await show()
  // Needs decision is at index 1 of its section, and the moved row takes that index. Undo sends it
  // back to index 0 of Views, where it was.
  await drag(itemNamed('Mail mirror'), itemNamed('Needs decision'))
  const undo = screen.getByRole('button', { name: 'Undo' })
  expect(screen.getByRole('status').textContent).toBe('Mail mirror moved.')
  // The button goes away once Undo is done, so the focus it holds has to move: to the row that was
  // brought back.
  undo.focus()
  await act(async () => fireEvent.click(undo))
  expect(bridge.calls('sidebarMutate').flat()).toEqual([
    { kind: 'moveItem', itemId: 'mail', toSectionId: 'awaiting', toIndex: 1 },
    { kind: 'moveItem', itemId: 'mail', toSectionId: 'views', toIndex: 0 },
  ])
  expect(screen.getByRole('status').textContent).toBe('Mail mirror moved. Undone.')
  expect(undo.isConnected).toBe(false)
  expect(document.activeElement).toBe(itemNamed('Mail mirror'))
})

test('what was not dragged from a row changes nothing', async () => {
  await show()
  // A drop without a `dragstart` before it.
  fireEvent.drop(itemNamed('Mail mirror'))
  await drag(document.body, itemNamed('Mail mirror'))
  expect(bridge.calls('sidebarMutate')).toEqual([])
})

test('a move that the store refuses is not reported as done', async () => {
  await show()
  bridge.answers.sidebarMutate = () => {
    throw new Error('The local store is not open.')
  }
  // Alt with an arrow key moves a row without the pointer.
  await act(async () => fireEvent.keyDown(itemNamed('Mail mirror'), { key: 'ArrowDown', altKey: true }))
  expect(screen.getByRole('alert')).toBeTruthy()
  expect(screen.getByRole('status').textContent).toBe('')
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
})

test('a failed Undo says so and can be tried again', async () => {
  await show()
  await act(async () => fireEvent.keyDown(itemNamed('Mail mirror'), { key: 'ArrowDown', altKey: true }))
  // Replaced after the move, so that the move succeeds and only its Undo fails.
  bridge.answers.sidebarMutate = () => {
    throw new Error('The local store is not open.')
  }
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Undo' })))
  expect(screen.getByRole('status').textContent).toBe('Could not undo the sidebar move.')
  expect(screen.getByRole('button', { name: 'Undo' })).toBeTruthy()
})

test('Undo is offered for 8 seconds, or until something else is changed', async () => {
  await show({ routes: ROUTES, view: 'mail', focus: 'vendor:Acme Freight' })
  // After `show`, so that the first answers arrive under real timers.
  vi.useFakeTimers()
  const step = () => act(async () => fireEvent.keyDown(itemNamed('Brick & Sons'), { key: 'ArrowUp', altKey: true }))
  await step()
  // The order of routes is stored as ids in the preferences, under the list it belongs to.
  expect(prefs.routeItemOrder).toEqual({ vendors: ['route:vendor:Brick & Sons', 'route:vendor:Acme Freight'] })
  act(() => vi.advanceTimersByTime(7900))
  expect(screen.getByRole('button', { name: 'Undo' })).toBeTruthy()
  // 7900 and 100 make exactly 8000 milliseconds.
  act(() => vi.advanceTimersByTime(100))
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
  vi.useRealTimers()

  await act(async () => fireEvent.keyDown(itemNamed('Mail mirror'), { key: 'ArrowDown', altKey: true }))
  // Here no time is let pass: the new section alone withdraws Undo.
  await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Add sidebar section' })))
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
})

test('the hint goes for good once something was dragged', async () => {
  const hint = () => screen.queryByText('Hold and drag rows · Alt+↑/↓')
  await show()
  expect(hint()).toBeTruthy()
  // Dropped on itself, the row stays where it is, but that counts as a drag.
  await drag(itemNamed('Mail mirror'), itemNamed('Mail mirror'))
  expect(hint()).toBeNull()
  // Takes the page down but leaves the storage, so the second `show` is like a later start.
  cleanup()
  await show()
  expect(hint()).toBeNull()
})

test('a browser that keeps nothing shows the hint until it is closed', async () => {
  // Registered first, so that the storage works again for later tests even if an expectation fails
  // here.
  onTestFinished(() => void vi.restoreAllMocks())
  const refuse = () => {
    throw new DOMException('', 'SecurityError')
  }
  // The methods live on the prototype, so that is where they are replaced.
  vi.spyOn(Storage.prototype, 'getItem').mockImplementation(refuse)
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(refuse)
  await show()
  fireEvent.click(screen.getByRole('button', { name: 'Dismiss sidebar drag hint' }))
  // Closing works although nothing could be stored.
  expect(screen.queryByText('Hold and drag rows · Alt+↑/↓')).toBeNull()
})
