/*
 * Drives the main window through one phase of a scripted journey and rejects at the first step
 * whose result doesn't appear. The first phase searches and filters seeded mail, completes and
 * undoes a seeded task, renames a side bar row and then reloads the page. The phase 'verify' edits
 * nothing and looks for what the first one left in the store. Each action is followed by a wait on
 * a snapshot of the page, so the next one starts from a known screen. Both phases end in the same
 * check of the restored state.
 */
import type { Clock } from '@tolvane/core/clock.ts'
import type { AppWindow } from '@tolvane/desktop/desktop.ts'
import { JourneyPage } from './journey-page.ts'
import type { StatefulSmokePhase } from './opt-in.ts'
import type { ElementPath, RendererSnapshot } from './page-scripts.ts'
import { ACCOUNT, BRANCH, OTHER_SUBJECT, SEARCH_TERM, TARGET_BODY, TARGET_SUBJECT, TASK_TITLE } from './seed-store.ts'

const SEARCH_FIELD = 'input[aria-label="Search mail"]'
const NAME_FIELD = 'input[aria-label="Row name"]'
const MAIL_ROW: ElementPath = [['.app-sidebar__row[data-item="mail"]']]
const NEW_NAME = 'Release mail mirror'
/**
 * One string, 'branch:Stateful Branch', has to match in three places: the menu option's attribute,
 * the filter's shown value and the stored mailRoute.
 */
const ROUTE = `branch:${BRANCH}`
/**
 * Serves both as plain text and as the source of a pattern, which works because the title and the
 * quotes hold no character that is special in a pattern.
 */
const COMPLETED = `Completed "${TASK_TITLE}"`

/** Ends when all steps of the phase have passed, and fails with the first that doesn't. */
export async function runStatefulSmoke(window: AppWindow, phase: StatefulSmokePhase, clock: Clock): Promise<void> {
  const page = new JourneyPage(window.page, clock)
  await page.load('first load', window.loaded)
  // The release notes aren't closed on this path, because the check at its end demands that no
  // dialog is open.
  if (phase === 'verify') {
    await page.waitFor('app shell after relaunch', isMailRenamed)
    await page.waitFor('persisted route preference after relaunch', () => isRouteStored(page))
    return verifyRestoredState(page)
  }
  await page.waitFor('app shell load', ({ sidebarMail }) => sidebarMail !== null)
  await closeWhatsNew(page)
  // Leaves the route filter chosen. The phase 'verify' reads that choice back from the store, so
  // no later step here may reset it.
  await exerciseMail(page)
  await completeAndUndoTask(page)
  await window.focus() // a field can be left, and so saved, only where one can type
  await renameSidebarMail(page)
  // The reload drops what the page held in memory, so the check after it sees what was really
  // saved.
  await page.load('reload', window.page.reload())
  await verifyRestoredState(page)
}

/** A new profile begins with it over everything. */
async function closeWhatsNew(page: JourneyPage): Promise<void> {
  // Waits for the dialog to open before closing it. A test for its absence alone could pass too
  // early, and the dialog would then cover the next clicks.
  await page.waitFor('release notes', ({ dialog }) => dialog !== null)
  await page.click([['[role="dialog"] button', /^Got it$/]], 'Release notes cannot be closed.')
  await page.waitFor('release notes closed', ({ dialog }) => dialog === null)
}

/**
 * Narrows the same two seeded conversations twice, first by search and then by route. The search
 * is emptied in between, so that the route alone has to hide the other conversation.
 */
async function exerciseMail(page: JourneyPage): Promise<void> {
  await page.clickSidebar('mail')
  await page.waitFor(
    'Inbox load',
    ({ hash, searchValue, text }) => hash === '#mail' && searchValue === '' && text.includes(TARGET_SUBJECT),
  )
  await page.setInput(SEARCH_FIELD, SEARCH_TERM)
  // The field shows the term before the list has to follow, so both are awaited.
  await page.waitFor('exact search result', (shown) => shown.searchValue === SEARCH_TERM && isTargetAlone(shown))
  await page.setInput(SEARCH_FIELD, '')
  await page.waitFor(
    'search clear',
    ({ searchValue, text }) => searchValue === '' && text.includes(TARGET_SUBJECT) && text.includes(OTHER_SUBJECT),
  )

  const menuButton: ElementPath = [['.inbox-filter-line button[aria-haspopup="menu"]', /^Filter/]]
  await page.click(menuButton, 'Inbox Filter menu is missing.')
  await page.waitFor('Inbox Filter menu lists the route', ({ routeOptions }) => routeOptions.includes(ROUTE))
  await page.click([[`.inbox-menu [data-route-option="${ROUTE}"]`]], 'Inbox route option is missing.')
  // The store is asked last, and only once the screen is right, because && stops at the first
  // false.
  await page.waitFor(
    'exact route filter',
    (shown) => shown.routeValue === ROUTE && isTargetAlone(shown) && isRouteStored(page),
  )

  const conversation: ElementPath = [['.inbox-conversation button[data-thread-id]', new RegExp(TARGET_SUBJECT)]]
  await page.click(conversation, 'Stateful Inbox conversation is missing.')
  // The subject was already in the list. The full body is what shows the reader, since the seeded
  // preview has another text.
  await page.waitFor('Inbox reader', ({ text }) => text.includes(TARGET_SUBJECT) && text.includes(TARGET_BODY))
}

/**
 * Completes the task in its own view and undoes it from the journal, so the undo has to reach
 * across views. It leaves an open task and a reversed journal entry, which the check after a load
 * expects.
 */
async function completeAndUndoTask(page: JourneyPage): Promise<void> {
  await page.clickSidebar('tasks')
  await page.waitFor('synthetic task', hasTask)
  const done: ElementPath = [
    ['.task-row', new RegExp(TASK_TITLE)],
    ['button', /^Done$/],
  ]
  await page.click(done, 'Synthetic task Done button is missing.')
  await page.waitFor('task completion', (shown) => !hasTask(shown))

  await page.clickSidebar('log')
  // The entry must also offer its undo, as the next click needs that button.
  await page.waitFor('cross-view journal entry', ({ activityRows }) =>
    activityRows.some(({ text, canUndo }) => text.includes(COMPLETED) && canUndo),
  )
  const undo: ElementPath = [
    ['.data-table [role="listitem"]', new RegExp(COMPLETED)],
    ['button', /^Undo$/],
  ]
  await page.click(undo, 'Cross-view Undo button is missing.')
  await page.waitFor('cross-view undo', isCompletionReversed)
  await page.clickSidebar('tasks')
  await page.waitFor('restored task', isTaskOpen)
}

async function renameSidebarMail(page: JourneyPage): Promise<void> {
  await page.rightClick(MAIL_ROW, 'Mail sidebar row is missing.')
  await page.waitFor('sidebar row menu', ({ text }) => text.includes('Rename…'))
  await page.click([['[role="menuitem"]', /^Rename…$/]], 'Sidebar Rename action is missing.')
  const hasFocus = `document.querySelector('${NAME_FIELD}:focus') !== null`
  // Typing waits until the field has the focus, not merely until it exists.
  await page.waitFor('sidebar rename field', async () => (await page.evaluate(hasFocus)) === true)
  await page.setInput(NAME_FIELD, NEW_NAME)
  await page.pressEnter([[NAME_FIELD]], 'Sidebar rename field disappeared.')
  await page.waitFor('sidebar rename persistence write', isMailRenamed)
}

/** What a loaded page has to show after all this. */
async function verifyRestoredState(page: JourneyPage): Promise<void> {
  await page.waitFor('renamed sidebar after load', isMailRenamed)
  await page.clickSidebar('tasks')
  await page.waitFor('restored task after load', isTaskOpen)
  await page.clickSidebar('log')
  await page.waitFor('reversed journal entry after load', isCompletionReversed)
  // They open, if at all, as soon as the window knows its account.
  await page.waitFor(
    'no release notes after load',
    ({ dialog, text }) => dialog === null && text.includes(ACCOUNT.address),
  )
}

/** Asks the store, where the choice has to be after a restart. */
async function isRouteStored(page: JourneyPage): Promise<boolean> {
  return (await page.evaluate('tolvane.viewPrefs().then(({ mailRoute }) => mailRoute)')) === ROUTE
}

/**
 * The count is drawn as '1 conversations', with the plural even for one. It doesn't say which
 * conversation is left, so both subjects are tested too.
 */
function isTargetAlone({ text }: RendererSnapshot): boolean {
  return text.includes('1 conversations') && text.includes(TARGET_SUBJECT) && !text.includes(OTHER_SUBJECT)
}

function hasTask({ taskRows }: RendererSnapshot): boolean {
  return taskRows.some((row) => row.includes(TASK_TITLE))
}

/**
 * Stricter than hasTask: the row's text must also end with the label of its Done button.
 */
function isTaskOpen({ taskRows }: RendererSnapshot): boolean {
  return taskRows.some((row) => row.includes(TASK_TITLE) && row.endsWith('Done'))
}

function isCompletionReversed({ activityRows }: RendererSnapshot): boolean {
  return activityRows.some(({ text }) => text.includes(COMPLETED) && text.includes('reversed'))
}

/**
 * Without a mail row the snapshot has null, which counts as not renamed. The name may have other
 * text around it.
 */
function isMailRenamed({ sidebarMail }: RendererSnapshot): boolean {
  return sidebarMail?.includes(NEW_NAME) ?? false
}
