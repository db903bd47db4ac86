import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { choose, FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import { startApp } from './start.ts'
import { openView } from './windows/main-window.ts'
import { COMPOSE_WINDOW, MAIN_WINDOW } from './windows/window-kinds.ts'

let folder: string
let desktop: FakeDesktop

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  desktop = new FakeDesktop(folder)
  for (const kind of ['log', 'warn', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
})

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

test('a second launch brings the main window forward, or opens one beside the other kinds', async () => {
  await startApp(fakeOutside(desktop))
  const [main] = desktop.windows.all()
  const popOut = desktop.windows.open(COMPOSE_WINDOW, {})
  desktop.lifecycle.launchAgain()
  expect(desktop.windows.focused()).toBe(main)

  await main?.close()
  desktop.lifecycle.launchAgain()
  expect(desktop.windows.all().map(({ kind }) => kind)).toEqual([COMPOSE_WINDOW, MAIN_WINDOW])
  expect(desktop.windows.focused()).not.toBe(popOut)
})

test('while the keyring waits for the user the window says so, and a second launch opens no other', async () => {
  const keyring = Promise.withResolvers<null>()
  desktop.secrets.open = () => keyring.promise
  const outside = fakeOutside(desktop)
  const started = startApp(outside)
  await expect.poll(() => desktop.windows.prepared).toEqual([MAIN_WINDOW])
  await outside.clock.advance(1000)
  expect(desktop.windows.explanation).toContain('Waiting for your keyring.')
  desktop.lifecycle.launchAgain()
  expect(desktop.windows.all()).toEqual([])
  keyring.resolve(null)
  await started
  expect(desktop.windows.all()).toHaveLength(1)
})

test('the second process ends and opens nothing', async () => {
  desktop.lifecycle.isFirstInstance = false
  await startApp(fakeOutside(desktop))
  expect(desktop.lifecycle.exitCode).toBe(0)
  expect(desktop.windows.prepared).toEqual([])
  expect(desktop.windows.all()).toEqual([])
})

test('a refused quit leaves everything open, and the next one ends it', async () => {
  let mayQuit = false
  desktop.lifecycle.onQuitRequested(() => mayQuit)
  await startApp(fakeOutside(desktop))
  desktop.lifecycle.quit()
  expect(desktop.lifecycle.exitCode).toBeNull()
  expect(desktop.windows.all()).toHaveLength(1)

  mayQuit = true
  desktop.lifecycle.quit()
  expect(desktop.lifecycle.exitCode).toBe(0)
  expect(desktop.windows.all()).toEqual([])
})

test('without a window the application goes on, until the tray ends it', async () => {
  await startApp(fakeOutside(desktop))
  await expect.poll(() => desktop.tray?.menu).not.toHaveLength(0)
  await desktop.windows.all()[0]?.close()
  expect(desktop.lifecycle.exitCode).toBeNull()
  desktop.tray?.click()
  expect(desktop.windows.all()).toHaveLength(1)

  choose(desktop.tray?.menu ?? [], 'Quit TolvaneMail')
  await expect.poll(() => desktop.tray).toBeNull()
  expect(desktop.lifecycle.exitCode).toBe(0)
  expect(desktop.windows.all()).toEqual([])
})

test('a key of the menu reaches the window in front, and no other', async () => {
  await startApp(fakeOutside(desktop))
  const [main] = desktop.windows.all()
  const popOut = desktop.windows.open(COMPOSE_WINDOW, {})
  const items = desktop.menu.flatMap((group) => group.items)
  choose(items, 'Reply')
  expect(popOut.pushes).toEqual([{ channel: CHANNEL.appCommand, payload: 'reply' }])
  desktop.windows.blur()
  choose(items, 'Reply')
  expect(popOut.pushes).toHaveLength(1)
  expect(main?.pushes).toEqual([])
})

test('a start that fails tells why and ends with 1, before any window', async () => {
  const file = path.join(folder, 'file')
  writeFileSync(file, '')
  vi.stubEnv('TOLVANE_TEST_USER_DATA', path.join(file, 'profile'))
  await startApp(fakeOutside(desktop))
  expect(desktop.lifecycle.errors).toEqual([
    { title: 'TolvaneMail cannot start', text: expect.stringContaining('not a directory') },
  ])
  expect(desktop.lifecycle.exitCode).toBe(1)
  expect(desktop.windows.all()).toEqual([])
})

test('a mistyped request for the checking journey never opens the user’s data', async () => {
  vi.stubEnv('TOLVANE_STATEFUL_SMOKE', 'true')
  await startApp(fakeOutside(desktop))
  expect(desktop.lifecycle.errors[0]?.text).toBe('TOLVANE_STATEFUL_SMOKE must be exactly 1.')
  expect(desktop.lifecycle.exitCode).toBe(1)
  expect(readdirSync(folder)).toEqual([])
})

test('a hidden launch opens no window until somebody asks for a view', async () => {
  desktop.commandLine = ['--hidden']
  await startApp(fakeOutside(desktop))
  expect(desktop.windows.all()).toEqual([])
  await openView(desktop, 'triage')
  expect(desktop.windows.all().map(({ hash }) => hash)).toEqual(['triage'])
  await openView(desktop, 'brief')
  expect(desktop.windows.all().map(({ hash }) => hash)).toEqual(['brief'])
})

test('the settings of the former product hold from the first start on', async () => {
  desktop.isPackaged = true
  vi.stubEnv('TOLVANE_MS_TENANT_ID', undefined)
  mkdirSync(path.join(folder, 'Harlune'))
  writeFileSync(path.join(folder, 'Harlune', '.env'), 'TOLVANE_MS_TENANT_ID=former.example')
  await startApp(fakeOutside(desktop))
  expect(process.env.TOLVANE_MS_TENANT_ID).toBe('former.example')
})
