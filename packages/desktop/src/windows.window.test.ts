/*
 * Drives windows of a running engine and checks them from outside: by what their pages tell the
 * application, by the engine's process and by the files in its profile. Each test puts its own
 * setup into the shared `system`, which is ended after it. `openWindow` waits for the first load,
 * so a test that must act before that opens its window directly. What the engine does in its own
 * time is polled for.
 */
import { readdirSync, readFileSync, readlinkSync } from 'node:fs'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import { chromium } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import type { AppWindow, ConsoleLine, PageAddress } from './desktop.ts'
import { MAIN, openTestWindows, SMALL, type TestWindows } from './testing/windows.ts'
import type { EngineWindow } from './window/window.ts'

let system: TestWindows
afterEach(() => system.end())

/**
 * Rejects if the window can't come, since `loaded` does. The cast gives the tests the window's
 * `tab`, through which they can talk to the engine.
 */
async function openWindow(kind = MAIN, address: PageAddress = {}): Promise<EngineWindow> {
  const window = system.windows.open(kind, address) as EngineWindow
  await window.loaded
  return window
}

/**
 * The first argument of each call from the pages, in the order they came: `app.tell('bye')` adds
 * 'bye'.
 */
const heard = () => system.calls.map(({ args }) => args[0])

test('the last words of a closing page come before its end, however it closes', async () => {
  system = await openTestWindows(
    '<p>a',
    `for (const type of ['beforeunload', 'pagehide']) addEventListener(type, () => app.tell(type))`,
  )
  let allClosed = 0
  system.windows.onAllClosed(() => allClosed++)
  const closings: ((window: AppWindow) => unknown)[] = [
    (window) => window.close(),
    (window) => window.page.evaluate('close()'),
  ]
  for (const close of closings) {
    const window = await openWindow()
    // Forgets what the round before has left, so that each way of closing is judged alone.
    system.calls.length = 0
    // Reads the calls at the moment `closed` settles. Reading them later would also accept words
    // that came after the end.
    const words = window.closed.then(heard)
    await close(window)
    expect(await words).toEqual(['beforeunload', 'pagehide'])
    expect(system.windows.all()).toEqual([])
  }
  // Each round empties the list once, and the listener stays for both.
  expect(allClosed).toBe(2)
})

test('one window has the focus, and the keys of its menu come from it', async () => {
  system = await openTestWindows('<p>a')
  const focusedAtChoice: unknown[] = []
  const choose = () => focusedAtChoice.push(system.windows.focused()?.id)
  // Comes before the windows are opened, because the drawn menu is written into the script that a
  // window gets when it is shown.
  system.setMenu([{ label: 'File', items: [{ kind: 'command', label: 'New', accelerator: 'Ctrl+E', choose }] }])
  const [main, small] = [await openWindow(MAIN), await openWindow(SMALL)]
  expect(system.windows.focused()).toBe(small)
  const focused: unknown[] = []
  system.windows.onFocus(() => focused.push(system.windows.focused()))
  await main.focus()
  expect(system.windows.focused()).toBe(main)
  // Not an exact list: `focus` reports the window itself, and the page may report the same once
  // more.
  expect(focused).toContain(main)
  await main.close()
  await main.closed
  // The focus doesn't pass to the window that is left. It is empty until one claims it.
  expect(system.windows.focused()).toBe(null)
  await small.focus()
  // With control held, no text is sent with the key, so this is a chord and types no "e".
  await small.page.pressKey('e', ['control'])
  await expect.poll(() => focusedAtChoice).toEqual([small.id])
})

test('a close is refused for as long as the application says so, a reload never', async () => {
  system = await openTestWindows('<p>a', `addEventListener('pagehide', () => app.tell('bye'))`)
  const window = system.windows.open(MAIN, {}) as EngineWindow
  // Refused before the page exists. The window passes this on as soon as the bridge's world
  // appears in it.
  const allowClose = window.refuseClose(() => true)
  await window.loaded
  await window.page.reload()
  // The reload first tells the page not to ask, so it leaves in spite of the refusal. The new load
  // is told to ask again.
  expect(heard()).toEqual(['bye'])
  await window.close()
  // The answer to `app.ask` can only come from a page that is still running, which shows that
  // neither close got through.
  await window.page.evaluate(`close(); app.ask('still there')`)
  expect(heard()).toEqual(['bye', 'still there'])
  allowClose()
  await window.close()
  await window.closed
  expect(heard()).toEqual(['bye', 'still there', 'bye'])
})

test('an engine that dies while everything closes holds nothing up', async () => {
  system = await openTestWindows('<p>a')
  await openWindow()
  const engine = enginePid()
  const closing = system.closeAll()
  // The list is ending by now, so the lost window is removed and no new engine is started for it.
  process.kill(engine, 'SIGKILL')
  await closing
  expect(system.windows.all()).toEqual([])
})

test('the first window says what it waits for, until its page comes', async () => {
  // Port 0 lets the system choose a free one. The browser then writes its number on the first line
  // of `DevToolsActivePort`.
  system = await openTestWindows('<p>a', '', { browserFlags: ['--remote-debugging-port=0'] })
  system.windows.prepare(MAIN)
  // The quotes have to survive the way through an address.
  system.windows.explain('Waiting for "you".')
  const portFile = path.join(system.folder, 'profile/DevToolsActivePort')
  // The line break shows that the port before it is written in full.
  await expect.poll(() => readFileSync(portFile, 'utf8')).toContain('\n')
  const [port] = readFileSync(portFile, 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: WAIT_LIMIT_MS })
  const [page] = browser.contexts().flatMap((context) => context.pages())
  await expect.poll(() => page.textContent('body')).toBe('Waiting for "you".')
  // Takes over the prepared tab, as the kind is the same, and its own page replaces the
  // explanation.
  const window = await openWindow()
  expect(await window.page.evaluate('document.body.textContent')).toBe('a')
})

test('a crashed page comes back with its bridge, and nobody waits for the old one', async () => {
  system = await openTestWindows('<p>a')
  const window = await openWindow(MAIN, { hash: 'mail' })
  // Never settles by itself, so only the crash can end the wait. It isn't awaited here, as the
  // crash has to come after it.
  const never = window.page.evaluate('new Promise(() => {})')
  const crash = window.tab?.send('Page.crash')
  await expect(never).rejects.toThrow('gone')
  await expect(crash).rejects.toThrow('gone')
  // Goes through the bridge and reads the address, so '#mail' proves that both came back. Tries
  // made before the page is there fail, and count as ''.
  await expect.poll(() => window.page.evaluate(`app.ask(location.hash)`).catch(() => '')).toBe('#mail')
})

test('a broken engine is started again with the same windows', async () => {
  system = await openTestWindows('<p>a')
  const [main, small] = [await openWindow(MAIN), await openWindow(SMALL, { query: { compose: '7' } })]
  // The address that the window was opened with has no hash. '#tasks' can only return if the
  // window has kept up with changes inside the page.
  await main.setHash('tasks')
  process.kill(enginePid(), 'SIGKILL')
  await expect(main.page.evaluate('new Promise(() => {})')).rejects.toThrow('gone')
  await expect.poll(() => main.page.evaluate(`app.ask(location.hash)`).catch(() => '')).toBe('#tasks')
  await expect.poll(() => small.page.evaluate(`app.ask(location.search)`).catch(() => '')).toBe('?compose=7')
  expect(system.windows.all()).toEqual([main, small])
})

test('the engine ends with the last window and starts again for the next', async () => {
  system = await openTestWindows('<p>a')
  // The first window takes this tab, and the two after it ask for new ones.
  system.windows.prepare(MAIN)
  for (const kind of [MAIN, SMALL, MAIN]) {
    const window = await openWindow(kind)
    const pid = enginePid()
    await window.close()
    await window.closed
    if (kind === SMALL) continue // the next window comes while the engine is still ending
    await expect.poll(() => isRunning(pid)).toBe(false)
  }
})

test('nothing that was typed stands in the engine’s folder, not even after a crash', async () => {
  system = await openTestWindows('<form><input name=who></form>')
  const window = await openWindow()
  await window.page.evaluate(`document.querySelector('input').focus()`)
  await window.page.typeText('Geheimnis')
  await setTimeout(3000) // the engine saves every few seconds
  // Typed but not sent yet: this is about what the engine saves of an open form.
  expect(filesHolding('Geheimnis')).toEqual([])
  await window.page.pressKey('Enter') // sends the form, which is remembered too
  await window.tab?.send('Page.crash').catch(() => {})
  // Waits until the page has been loaded again after the crash.
  await expect.poll(() => window.page.evaluate('1').catch(() => 0)).toBe(1)
  const crashes = path.join(system.folder, 'profile/Crashes') // where the page's memory would be
  // Both are empty files, as reading a folder would throw. With files in these places nothing can
  // be stored beneath them.
  expect(readdirSync(crashes).map((name) => [name, readFileSync(path.join(crashes, name), 'utf8')])).toEqual([
    ['new', ''],
    ['reports', ''],
  ])
  await window.close()
  await window.closed
  const pid = enginePid()
  // The engine may write until its very end, so the last search waits for the process to be gone.
  await expect.poll(() => isRunning(pid)).toBe(false)
  expect(filesHolding('Geheimnis')).toEqual([])
  expect(filesHolding('Main window')).not.toEqual([]) // the search finds what is there
})

test('a window that can’t come says why', async () => {
  system = await openTestWindows('<p>a', '', { browser: path.join(import.meta.dirname, 'testing/broken-browser.sh') })
  const window = system.windows.open(MAIN, {})
  // The reason travels from the failed tab through `#fill` to `end`, which rejects `loaded` with
  // it.
  await expect(window.loaded).rejects.toThrow('The browser that draws the windows has ended. No usable sandbox!')
  await window.closed
  // Neither call may throw or hang on a window that never had a tab.
  await window.close()
  await window.focus()
  expect(system.windows.all()).toEqual([])
})

test('the application hears what the page writes to its console', async () => {
  // One statement to a line, so the line numbers can be told apart. The engine counts them from 0,
  // and the listener gets them from 1.
  const script = `console.info('a', 1, { b: 2 })\nconsole.warn('careful')\nPromise.reject(new TypeError('lost'))\nfetch('/none')`
  system = await openTestWindows('<p>a', script)
  const lines: ConsoleLine[] = []
  // Opened directly, so that the listener is there before the script writes its first line.
  const window = system.windows.open(MAIN, {})
  window.page.onConsole((line) => lines.push(line))
  await window.loaded
  const source = 'https://tolvanemail/page.js'
  // An object arrives without its value, so its description, "Object", stands in the text.
  await expect
    .poll(() => lines)
    .toMatchObject([
      { level: 'info', text: 'a 1 Object', source, line: 1 },
      { level: 'warning', text: 'careful', source, line: 2 },
      { level: 'error', text: expect.stringContaining('TypeError: lost'), source, line: 3 },
      { level: 'error', text: expect.stringContaining('404'), source: 'https://tolvanemail/none' },
    ])
})

test('an element that the engine has complained of goes with its view', async () => {
  system = await openTestWindows('<p>a')
  const window = await openWindow()
  const lines: string[] = []
  window.page.onConsole(({ text }) => lines.push(text))
  // The weak reference lets the test ask for the form later without keeping it alive itself.
  await window.page.evaluate(`{
    const form = document.createElement('form')
    form.innerHTML = '<input type="password" autocomplete="new-password">'
    document.body.append(form)
    globalThis.form = new WeakRef(form)
  }`)
  // Only once the engine has complained does it hold the element, so removing the form earlier
  // would prove nothing.
  await expect.poll(() => lines).toContainEqual(expect.stringContaining('Password forms'))
  await window.page.evaluate(`document.querySelector('form').remove()`)
  const isKept = async () => {
    // A weak reference lets go only when garbage is collected, so each try collects first. The
    // release may still be on its way, hence the poll.
    await window.tab?.send('HeapProfiler.collectGarbage')
    return window.page.evaluate('form.deref() !== undefined')
  }
  await expect.poll(isKept).toBe(false)
})

function enginePid(): number {
  // The lock is a link whose target reads host, dash, process ID. The host may have dashes too, so
  // the last part counts: 'my-host-4321' gives 4321.
  return Number(readlinkSync(path.join(system.folder, 'profile/SingletonLock')).split('-').at(-1))
}

function isRunning(pid: number): boolean {
  try {
    // Signal 0 reaches nobody. It only checks the process, and throws if there is none.
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

function filesHolding(text: string): string[] {
  const profile = path.join(system.folder, 'profile')
  // Links are left out, such as the lock, whose target is no file to read.
  const files = readdirSync(profile, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
  const paths = files.map((file) => path.join(file.parentPath, file.name))
  return paths.filter((file) => {
    const content = readFileSync(file)
    // Looks for both encodings, as text stored with two bytes a character has a zero byte after
    // each of these letters and would escape the first search.
    return content.includes(text) || content.includes(Buffer.from(text, 'utf16le'))
  })
}
