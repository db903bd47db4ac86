/*
 * Runs the settings handlers against a real set of services on a fake desktop. The first tests
 * share one booted application and call the handlers directly, reading the sidebar as one line of
 * text after each change. The last two open an application of their own and go through the bridge,
 * because they need a tray badge, stored mail or rejected calls. Wrong input is given throughout,
 * and must leave the stored value as it was, be brought into range or be refused.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_PROFILE } from '#shared/default-profile.ts'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { SidebarMutation } from '#shared/views/sidebar.ts'
import { boot, type Services } from '../boot.ts'
import { settingsHandlers } from './settings.ts'
import { openApp } from './testing/open-app.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
const desktop = new FakeDesktop(folder)
// Comes before boot, so that anything written with console.log from then on stays out of the test
// output.
vi.spyOn(console, 'log').mockImplementation(() => {})
const services: Services = boot(fakeOutside(desktop))
const { viewPrefs, setViewPrefs, sidebarMutate } = settingsHandlers(services)

// Only the sidebar is put back. Other settings stay as a test leaves them, so a test that writes
// the profile or the view preferences must not come before the one that expects a new store.
beforeEach(() => services.sidebar.reset())
afterAll(async () => {
  // The application quits before its folder is removed, so nothing still running works in a folder
  // that is gone.
  await desktop.lifecycle.quit()
  rmSync(folder, { recursive: true })
})

/** The layout in a line: "views: mail brief … | awaiting: a-dec …", with "-" before what is folded or hidden. */
function change(mutation: unknown): string {
  const layout = sidebarMutate(mutation) as ReturnType<typeof services.sidebar.layout>
  return layout
    .map(({ id, collapsed, items }) => {
      const rows = items.map((item) => (item.hidden ? `-${item.id}` : item.id))
      return `${collapsed ? '-' : ''}${id}: ${rows.join(' ')}`
    })
    .join(' | ')
}

const VIEWS = 'views: mail brief triage drafts board tasks cal'
const QUEUES = 'awaiting: a-dec a-reply a-wait'

// Each row starts from the default layout. An index of 99 in a section of three puts the item at
// the end, and a section that is moved takes the place before the one it is moved to.
test.each<[SidebarMutation, string]>([
  [
    { kind: 'moveItem', itemId: 'mail', toSectionId: 'awaiting', toIndex: 99 },
    'views: brief triage drafts board tasks cal | awaiting: a-dec a-reply a-wait mail',
  ],
  [{ kind: 'moveSection', fromId: 'awaiting', toId: 'views' }, `${QUEUES} | ${VIEWS}`],
  [{ kind: 'patchSection', id: 'awaiting', patch: { collapsed: true } }, `${VIEWS} | -${QUEUES}`],
  [{ kind: 'toggleHidden', itemId: 'a-wait' }, `${VIEWS} | awaiting: a-dec a-reply -a-wait`],
  [{ kind: 'removeItem', itemId: 'a-dec' }, `${VIEWS} | awaiting: a-reply a-wait`],
  [{ kind: 'removeSection', id: 'views' }, QUEUES],
])('a window changes the layout with %o', (mutation, layout) => {
  expect(change(mutation)).toBe(layout)
})

// The spaces around ' Letters ' survive, and an item added without a label gets a default one. The
// new section is the third, after the two that a reset leaves.
test('names are taken as they are given', () => {
  sidebarMutate({ kind: 'renameItem', itemId: 'mail', label: ' Letters ' })
  sidebarMutate({ kind: 'patchSection', id: 'views', patch: { title: 'Desk', sortMode: 'alpha' } })
  sidebarMutate({ kind: 'addItem', sectionId: 'views' })
  sidebarMutate({ kind: 'addSection', title: 'Clients' })
  const [views, , added] = services.sidebar.layout()
  expect(views).toMatchObject({ title: 'Desk', sortMode: 'alpha' })
  expect(views?.items.map(({ label }) => label)).toEqual(expect.arrayContaining([' Letters ', 'Mail mirror shortcut']))
  expect(added?.title).toBe('Clients')
})

// A bare 'reset' is a text and not a mutation, though a kind of that name exists. 'toString' is
// inherited by objects but is not a kind, and an id inside an array is no id.
test.each([null, 'reset', { kind: 'drop' }, { kind: 'toString' }, { kind: 'removeItem', itemId: ['mail'] }])(
  'nothing changes with %o',
  (mutation) => {
    expect(change(mutation)).toBe(`${VIEWS} | ${QUEUES}`)
  },
)

test('the screens know what a new store answers', () => {
  expect(services.settings.profile()).toEqual(DEFAULT_PROFILE)
  expect(viewPrefs()).toEqual(DEFAULT_VIEW_PREFS)
  // The fields are judged one by one: the number for mailTab is dropped and its default stays,
  // while triageTab from the same patch is taken.
  expect(setViewPrefs({ triageTab: 'waiting', mailTab: 7 })).toEqual({ ...DEFAULT_VIEW_PREFS, triageTab: 'waiting' })
})

// A score of 101 is brought down to 100, and the text '7' is not taken as an hour, so quietFrom
// stays 20. The badge is read straight after each call, which works only because the handler
// refreshes the tray itself.
test('the tray shows its number, or none, as soon as that is set', async () => {
  const { tolvane, services, desktop } = openApp()
  receive(services.db, { accountId: services.accounts.connect({ email: 'me@tolvane.example' }).id, threadId: 't' })
  services.triage.classify({ threadId: 't', urgencyScore: 50, category: 'needs_reply', confidence: 0.9 })
  expect(await tolvane.setNotifications({ urgentScore: 101, quietFrom: '7' as never })).toMatchObject({
    urgentScore: 100,
    quietFrom: 20,
  })
  expect(desktop.badge).toBe(1)
  await tolvane.setNotifications({ trayBadge: false })
  expect(desktop.badge).toBe(0)
})

// An update keeps the other fields of the rule, and null counts as an empty text, which is
// refused. The company is stored without its outer spaces, and an array in place of a patch
// changes nothing.
test('the user’s own rules for alerts, and who the agents work for', async () => {
  const { tolvane } = openApp()
  const [rule] = await tolvane.addNotificationRule(' Anything from Ana ')
  expect(await tolvane.updateNotificationRule(rule?.id ?? '', 'Anything from Ben')).toEqual([
    { ...rule, text: 'Anything from Ben' },
  ])
  await expect(tolvane.addNotificationRule(null as never)).rejects.toThrow('Write a notification rule first.')
  expect(await tolvane.removeNotificationRule(rule?.id ?? '')).toEqual([])
  expect(await tolvane.setProfile({ company: ' Kestrel ' })).toMatchObject({ role: 'executive', company: 'Kestrel' })
  expect(await tolvane.setProfile(['Kestrel'] as never)).toEqual(await tolvane.profile())
})
