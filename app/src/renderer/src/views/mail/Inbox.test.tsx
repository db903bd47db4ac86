/*
 * Renders the inbox against a `mailbox` held in memory and checks what the user sees and what the
 * bridge was asked. `mailbox.mail` is what the next read finds; `answers` swaps a reply, `hold`
 * keeps calls pending until the test answers them, and `calls` lists the arguments so far. A
 * change to the mail shows after something prompts a new read: `tellViewsOfChange`, a new sync
 * time, or a step of the user. `pass` then lets time go by, so it has to stand between the prompt
 * and the check.
 */
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { CONNECTED } from '../../testing/quiet-system.ts'
import { tellViewsOfChange } from '../../window/changes-elsewhere.ts'
import { rememberedUpdateInbox, restoreUpdateInbox } from '../../window/resume.ts'
import { mailAbout, mailbox, open, pass, press, reader, show, subjects } from './testing/shown-inbox.tsx'

test('the inbox shows, and each edit of the search once', async () => {
  await show()
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Inbox')
  expect(subjects()).toEqual(['Invoice', 'Minutes', 'Racks', 'Stove'])
  const pages = mailbox.bridge.hold('mailboxPage')
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Search mail'), { target: { value } })
  type('M')
  type('Mi')
  type('Min ')
  expect(pages.map(({ args }) => args[0]?.search)).toEqual(['M']) // the others wait for it together
  // This answer belongs to `M`, but the field says `Min ` by now, so its row must not show. It
  // does free the next read, which skips `Mi` and goes out trimmed, as `Min`.
  pages[0]?.answer([mailAbout('late')])
  await pass()
  expect(subjects()).not.toContain('late')
  expect(pages.map(({ args }) => args[0]?.search)).toEqual(['M', 'Min'])
  pages[1]?.answer([mailAbout('Minutes')])
  await pass()
  expect(subjects()).toEqual(['Minutes'])
})

test('a page that has emptied leads back to the first', async () => {
  // With 200 to a page, 201 promises a second page with one mail on it, but every offset except 0
  // comes back empty.
  mailbox.bridge.answers.mailboxCount = () => 201
  mailbox.bridge.answers.mailboxPage = ({ offset } = {}) => (offset === 0 ? mailbox.mail : [])
  await show()
  expect(screen.getByText('1–200 of 201')).toBeTruthy()
  await press('Next')
  // The first page, the empty one at 200, and the first again without another press.
  expect(mailbox.bridge.calls('mailboxPage').map(([query]) => query?.offset)).toEqual([0, 200, 0])
  expect(subjects()).toHaveLength(4)
})

test('a mail that Vesk has hidden goes, and comes back with the undo', async () => {
  await show()
  const all = mailbox.mail
  mailbox.mail = all.filter(({ threadId }) => threadId !== 'Racks')
  // This change names the thread it is about, the one after the undo names none. Rows and count
  // have to follow both.
  act(() => tellViewsOfChange(['Racks']))
  await pass()
  // `expect.anything()` does not match null, so the text with the count must have been found.
  expect([subjects(), screen.queryByText('3 conversations')]).toEqual([
    ['Invoice', 'Minutes', 'Stove'],
    expect.anything(),
  ])
  mailbox.mail = all
  act(() => tellViewsOfChange())
  await pass()
  expect([subjects().length, screen.queryByText('4 conversations')]).toEqual([4, expect.anything()])
})

test('what changes elsewhere while the user reads shows when they are back at the list', async () => {
  await show()
  await press('Unread')
  await open('Minutes')
  await pass(5000) // it counts as read by now
  mailbox.mail = [mailAbout('Newest'), mailAbout('New'), ...mailbox.mail]
  act(() => tellViewsOfChange())
  await pass()
  // The key moves on from Minutes to its neighbour Racks, although two mails have come in at the
  // top meanwhile.
  fireEvent.keyDown(document.activeElement as Element, { key: 'j' })
  await pass()
  expect(within(reader()).getByRole('heading', { level: 1 }).textContent).toBe('Racks')
  await press('‹ Back')
  // Four conversations and two new ones, less Minutes, which no longer counts as unread: five.
  // Racks was opened a moment ago and is still among them.
  expect(subjects()).toEqual(['Newest', 'New', 'Invoice', 'Racks', 'Stove'])
  expect(screen.queryByText('5 conversations')).toBeTruthy()
})

test('what could not be read is read again', async () => {
  const { mailboxPage, mailLocations, routeCounts } = mailbox.bridge.answers
  const fail = () => {
    throw new Error('The local store is not open.')
  }
  // The list, the folders and the routes are read separately, so each failure has an alert and a
  // retry of its own.
  Object.assign(mailbox.bridge.answers, { mailboxPage: fail, mailLocations: fail, routeCounts: fail })
  await show()
  expect(screen.getAllByRole('alert').map((alert) => alert.textContent)).toEqual([
    'Could not refresh this mailbox view. The local store is not open. Retry',
    'Could not load mailbox locations. Retry locations',
    'Could not load route filters. Retry routes',
  ])
  Object.assign(mailbox.bridge.answers, { mailboxPage, mailLocations, routeCounts })
  // The list's own Retry is not pressed, yet its alert has to be gone at the end as well.
  await press('Retry locations')
  await press('Retry routes')
  expect(screen.queryAllByRole('alert')).toEqual([])
  expect(subjects()).toHaveLength(4)
})

test('after a failure no list stands under the title of another', async () => {
  await show()
  // The failure starts after the inbox has loaded, so there are four old rows that could be left
  // standing under Sent.
  mailbox.bridge.answers.mailboxPage = () => {
    throw new Error('The local store is not open.')
  }
  await press('Sent')
  expect(subjects()).toEqual([])
  expect(screen.getByText('Count unavailable')).toBeTruthy()
})

test('a search walks through the provider’s history, and ends with the next one', async () => {
  await show()
  await pass(1000)
  expect(mailbox.bridge.calls('hydrateMailboxPage')).toHaveLength(1) // by date, one page
  const pages = mailbox.bridge.hold('hydrateMailboxPage')
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Search mail'), { target: { value } })
  type('I')
  await pass(299)
  type('In')
  await pass(299)
  // Each edit starts the wait of 300 ms again: 299 after `I` and 299 after `In` make 598, and
  // still nothing has been asked. One more millisecond sends `In`, and `I` is never sent.
  expect(pages).toHaveLength(0)
  await pass(1)
  pages[0]?.answer({ added: 1200, complete: false, localCacheOnly: false })
  await pass()
  expect(screen.getByText(/^Indexing/).textContent).toBe(
    'Indexing provider history… 1,200 messages hydrated. Ordering is not complete yet.',
  )
  // The second request for `In` is still out when the field is cleared. Its answer says that there
  // is more, but the walk for `In` ends there, and the third request carries no search.
  type('')
  pages[1]?.answer({ added: 200, complete: false, localCacheOnly: false })
  await pass()
  expect(pages.map(({ args }) => args[0]?.search)).toEqual(['In', 'In', undefined])
  pages[2]?.answer({ added: 0, complete: false, localCacheOnly: true })
  await pass()
  expect(screen.getByText('Local cache only — provider history is currently unavailable.')).toBeTruthy()
  // An answer from the local cache alone is followed by another try within this time. If the
  // fourth request were missing, `?.` would pass over it, but the note would stay and the last
  // check fail.
  await pass(30_000)
  await pass()
  pages[3]?.answer({ added: 0, complete: false, localCacheOnly: false })
  await pass()
  expect(screen.queryByText(/^Local cache only/)).toBeNull()
})

test('a folder opens where it was left, another search or order at its top', async () => {
  await show()
  const scroller = screen.getByRole('region', { name: 'Scrollable conversations' })
  const scrollTo = (top: number) => {
    scroller.scrollTop = top
    fireEvent.scroll(scroller)
  }
  const search = (value: string) => fireEvent.change(screen.getByLabelText('Search mail'), { target: { value } })
  const sort = async (order: string) => {
    await press(/^Sort order/)
    fireEvent.click(screen.getByRole('menuitemradio', { name: order }))
  }
  // One letter or none is a search, a longer word a sort order. Each round starts at 400 and must
  // end at 0. `M` and the empty search both come twice, so a search that returns does not get its
  // old place back either.
  for (const words of ['M', '', 'M', '', 'Oldest', 'Newest']) {
    scrollTo(400)
    await (words.length > 1 ? sort(words) : search(words))
    await pass()
    expect(scroller.scrollTop).toBe(0)
  }
  // Between folders it is different: Sent starts at the top, and Inbox gets its 400 back.
  scrollTo(400)
  await press('Sent')
  expect(scroller.scrollTop).toBe(0)
  await press('Inbox')
  expect(scroller.scrollTop).toBe(400)
  await open('Racks')
  scroller.scrollTop = 0 // as the browser does with what it hides
  await press('‹ Back')
  expect(scroller.scrollTop).toBe(400)
})

test('mail that comes in moves nothing that the user looks at', async () => {
  const mailOf = (day: number) => mailAbout(`Day ${day}`, { receivedAt: `2026-03-${day}T08:00:00.000Z` })
  mailbox.mail = [28, 27, 26, 25, 24, 23, 22, 21, 20].map(mailOf)
  const update = await show()
  const scroller = screen.getByRole('region', { name: 'Scrollable conversations' })
  const sync = (lastSyncAt: string) => update({ connection: { ...CONNECTED, sync: { ...CONNECTED.sync, lastSyncAt } } })
  scroller.scrollTop = 130
  mailbox.mail = [31, 30, 25].map(mailOf).concat([28, 27, 26, 24, 23, 22, 21, 20].map(mailOf))
  mailbox.mail[2] = { ...mailOf(25), receivedAt: '2026-03-29T08:00:00.000Z' } // somebody has answered the one at the top
  await sync('2026-03-31T09:00:00.000Z')
  // With rows of 40 px, 130 lies within the fourth, Day 25, which has itself moved up. Days 28, 27
  // and 26 went from places 0, 1 and 2 to 3, 4 and 5, so the offset grows by three rows, to 250.
  expect(scroller.scrollTop).toBe(130 + 3 * 40)
  scroller.scrollTop = 0
  mailbox.mail = [mailAbout('New', { receivedAt: '2026-03-31T10:00:00.000Z' }), ...mailbox.mail]
  await sync('2026-03-31T11:00:00.000Z')
  // At the very top nothing is held in place, so the new mail comes into view.
  expect(scroller.scrollTop).toBe(0)

  fireEvent.click(screen.getByRole('checkbox', { name: /Day 30/ })) // the next tick must not meet another row
  mailbox.mail = [mailAbout('Newer', { receivedAt: '2026-03-31T12:00:00.000Z' }), ...mailbox.mail]
  await sync('2026-03-31T13:00:00.000Z')
  // Also at the top, but now a row is ticked: the one new row is made up for with 40 px, and the
  // others stay under the pointer.
  expect(scroller.scrollTop).toBe(40)
})

test('the route comes from the sidebar, from the filter, or from the last visit', async () => {
  mailbox.prefs = { ...DEFAULT_VIEW_PREFS, mailRoute: 'branch:Lyon' }
  const onRouteChange = vi.fn()
  const route = () => document.querySelector('.inbox-filter-line')?.getAttribute('data-route')
  const update = await show({ onRouteChange })
  expect(route()).toBe('branch:Lyon')
  await update({ routeFocus: '' })
  // An empty `routeFocus` is a choice, unlike an absent one: it replaces the remembered route and
  // is remembered itself. The callback is told undefined instead of the empty string. `lastCall`
  // is the list of arguments, hence the inner brackets.
  expect([route(), mailbox.prefs.mailRoute, onRouteChange.mock.lastCall]).toEqual(['', '', [undefined]])
  await press('Filter')
  fireEvent.click(screen.getByRole('menuitemradio', { name: /Lyon/ }))
  await pass()
  expect([route(), mailbox.prefs.mailRoute, onRouteChange.mock.lastCall]).toEqual([
    'branch:Lyon',
    'branch:Lyon',
    ['branch:Lyon'],
  ])
})

test('after an update the user is where they were, once', async () => {
  const query = { locationId: 'Sent', search: 'a', sort: 'sender_asc', offset: 400 } as const
  restoreUpdateInbox({ query, threadId: 'Racks' })
  await show({ routeFocus: 'branch:Lyon' })
  expect(mailbox.bridge.calls('mailboxPage').at(-1)?.[0]).toMatchObject(query)
  expect(within(reader()).getByRole('heading', { level: 1 }).textContent).toBe('Racks')
  // The inbox on screen has been noted again, so that a further update could resume from it.
  expect(rememberedUpdateInbox()).toMatchObject({ query, threadId: 'Racks' })
  // A second mount, with nothing restored for it, has to open at Inbox and not at Sent.
  cleanup()
  await show()
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('Inbox')
})

test('who comes back for something else finds that, and not what was left', async () => {
  const left = { query: { route: 'branch:Lyon' }, threadId: 'Racks' }
  restoreUpdateInbox(left)
  await show({ searchRequest: { query: 'Ra', key: 1 }, searchFocusRequest: 1 })
  // The new search wins over the route and the open conversation that were left, and the focus is
  // in its field.
  expect([subjects(), document.activeElement]).toEqual([['Racks'], screen.getByLabelText('Search mail')])
  cleanup()
  restoreUpdateInbox(left)
  await show({ routeFocus: 'branch:Oslo' })
  expect(mailbox.bridge.calls('mailboxPage').at(-1)?.[0]).toMatchObject({ route: 'branch:Oslo' })
  expect(screen.queryByText(/^Your previous conversation/)).toBeNull()
})

test('a folder that is gone after an update leads to the inbox', async () => {
  // Racks still exists, but its folder is not among the locations, so the note appears and the
  // full inbox is listed.
  restoreUpdateInbox({ query: { locationId: 'Old' }, threadId: 'Racks' })
  await show()
  expect(screen.getByText('Your previous folder is no longer available. Opened Inbox.')).toBeTruthy()
  expect(subjects()).toHaveLength(4)
})

test('the search field is asked for while a mail is open', async () => {
  const onSearchFocusHandled = vi.fn()
  const update = await show({ onSearchFocusHandled })
  await open('Racks')
  await update({ searchFocusRequest: 1, searchRequest: { query: 'Ra', key: 1 } })
  expect(document.activeElement).toBe(screen.getByLabelText('Search mail'))
  expect(subjects()).toEqual(['Racks'])
  // Focus and search are asked for in one update. A single call shows that later renders do not
  // handle the same request again.
  expect(onSearchFocusHandled).toHaveBeenCalledTimes(1)
})

test('what is searched for from elsewhere is found wherever it was filed, read or not', async () => {
  const update = await show()
  await press('Vendors')
  await press('Unread')
  await update({ searchRequest: { query: 'Ra', key: 1 } })
  expect(mailbox.bridge.calls('mailboxPage').at(-1)?.[0]).toMatchObject({
    locationId: '@all',
    search: 'Ra',
    read: 'all',
  })
  expect(subjects()).toEqual(['Racks'])
})

test('each way to the mail leads out of an open one, and leaves the folders', async () => {
  const update = await show({ navigation: 1 })
  await open('Racks')
  // The route changes while `navigation` keeps its number, and it is a new number that closes the
  // reader.
  await update({ navigation: 1, routeFocus: 'branch:Lyon' })
  expect(reader()).toBeTruthy() // nobody has navigated
  await update({ navigation: 2 })
  expect(screen.queryByRole('region', { name: 'Conversation reader' })).toBeNull()
  await press('‹ Folders')
  // With the folders open instead of a mail, the same step leaves the pane as it is.
  await update({ navigation: 3 })
  expect(document.querySelector('.mail-workspace')?.getAttribute('data-pane')).toBe('folders')
})

test('drafts are listed, and a search leaves them', async () => {
  const draft = { id: 'd1', subject: '', to: [], updatedAt: '2026-03-02T08:30:00.000Z', lastError: 'Mailbox full.' }
  const doubtful = { ...draft, id: 'd2', state: 'send_unknown', lastError: 'Check Sent.' }
  // The cast is needed because these drafts carry just the fields that the test is about.
  mailbox.bridge.answers.composeDrafts = () => [draft, doubtful] as unknown as ComposeDraftView[]
  await show({ initialDrafts: true })
  expect(screen.getByText('2 drafts · written in TolvaneMail')).toBeTruthy()
  // `textContent` joins neighbouring elements without a space, hence `(no subject)No recipients`.
  expect([...document.querySelectorAll('[data-draft-id]')].map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^\(no subject\)No recipients · .*Not sent — Mailbox full\.$/),
    expect.not.stringContaining('Not sent'), // nobody knows
  ])
  // Drafts are not searched here: the words lead to the mail of all folders, as the new title
  // shows.
  fireEvent.change(screen.getByLabelText('Search mail'), { target: { value: 'Ra' } })
  await pass()
  expect(screen.getByRole('heading', { level: 1 }).textContent).toBe('All mail')
  expect(subjects()).toEqual(['Racks'])
})

test('without a mailbox the way leads to one', async () => {
  const onNavigate = vi.fn()
  // The connection is known and has no account. With no connection given at all, `Inbox` would
  // show the workspace.
  await show({ connection: { ...CONNECTED, account: undefined }, onNavigate })
  await press('Open Connections')
  expect(onNavigate).toHaveBeenCalledWith('settings')
})
