import { mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import { choose, FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import { boot } from './boot.ts'
import { saveGraphIds } from './configuration/config.ts'
import { bridgeOf } from './ipc/testing/open-app.ts'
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

test('a launch after the code or the settings have changed takes the place of the process', async () => {
  const write = (name: string, text: string) => {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true })
    writeFileSync(path.join(folder, name), text)
  }
  for (const file of ['main/index.js', 'preload/index.js', 'renderer/index.html']) write(`dist/${file}`, 'first')
  for (const key of ['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID']) vi.stubEnv(key, undefined)
  vi.spyOn(process, 'cwd').mockReturnValue(folder)
  vi.spyOn(process, 'argv', 'get').mockReturnValue(['node', path.join(folder, 'dist/main/index.js')])
  for (const change of [
    () => write('dist/renderer/index.html', 'second'),
    () => write('.env', 'TOLVANE_MS_TENANT_ID=changed.example'),
    () => write('.env', '# TOLVANE_MS_TENANT_ID=changed.example'),
    () => write('config/routing.local.json', '{ "review": "claude-cli" }'),
    () => rmSync(path.join(folder, 'dist'), { recursive: true }),
  ]) {
    const running = new FakeDesktop(mkdtempSync(path.join(folder, 'user-')))
    await startApp(fakeOutside(running))
    saveGraphIds(running, '11111111-2222-3333-4444-555555555555', 'setup.example') // as Setup does
    running.lifecycle.launchAgain()
    expect(running.lifecycle.exitCode).toBeNull()
    change()
    running.lifecycle.launchAgain()
    expect(running.lifecycle.exitCode).toBe(0)
    await running.lifecycle.quit()
  }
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

test('the copies of the store that a killed backup and a killed restore have left are gone after the next start', async () => {
  const data = desktop.path('userData')
  mkdirSync(data, { recursive: true })
  for (const name of ['backup.snapshot-4711.db', 'restore.pending.db', 'restore.pending.db-wal']) {
    writeFileSync(path.join(data, name), 'a whole store')
  }
  await startApp(fakeOutside(desktop))
  expect(readdirSync(data).filter((name) => /snapshot|pending/.test(name))).toEqual([])
})

test('after a quit a batch that reads the history is fetched though nobody looks at Setup', async () => {
  const model = new FakeAnthropic()
  model.busy = true
  const habit = { statement: 'You never raise rates in silence.', category: 'preference', confidence: 'high' }
  model.know('raise rates', { entries: [{ ...habit, evidence: 'Rates' }] })
  const adapters = { 'codex-cli': new ApiAdapter({ client: model.client }) }
  const { db, accounts, learner } = boot({ ...fakeOutside(desktop), adapters })
  const accountId = accounts.connect({ email: 'me@tolvane.example' }).id
  receive(db, { accountId, threadId: 'sent', isFromMe: true, bodyText: 'We raise rates in April.' })
  await learner.start()
  await desktop.lifecycle.quit()

  const next = Object.assign(new FakeDesktop(folder), { secrets: desktop.secrets, online: false })
  const outside = { ...fakeOutside(next), adapters }
  await startApp(outside)
  next.online = true
  await outside.clock.advance(60_000)
  model.busy = false
  const [window] = next.windows.all()
  const found = async () => {
    await outside.clock.advance(10 * 60_000)
    return window && bridgeOf(window).memoryCounts()
  }
  await expect.poll(found).toMatchObject({ unconfirmed: 1 })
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
