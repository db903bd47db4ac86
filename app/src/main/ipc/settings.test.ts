import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { SidebarMutation } from '#shared/views/sidebar.ts'
import { boot, type Services } from '../boot.ts'
import { settingsHandlers } from './settings.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
const desktop = new FakeDesktop(folder)
vi.spyOn(console, 'log').mockImplementation(() => {})
const services: Services = boot(desktop)
const { viewPrefs, setViewPrefs, sidebarMutate } = settingsHandlers(services)

beforeEach(() => services.sidebar.reset())
afterAll(async () => {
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

test.each([null, 'reset', { kind: 'drop' }, { kind: 'toString' }, { kind: 'removeItem', itemId: ['mail'] }])(
  'nothing changes with %o',
  (mutation) => {
    expect(change(mutation)).toBe(`${VIEWS} | ${QUEUES}`)
  },
)

test('a window without the stored preferences works with the same ones as a new store', () => {
  expect(viewPrefs()).toEqual(DEFAULT_VIEW_PREFS)
  expect(setViewPrefs({ triageTab: 'waiting', mailTab: 7 })).toEqual({ ...DEFAULT_VIEW_PREFS, triageTab: 'waiting' })
})
