/*
 * Opens one test window with a file input and a script, then runs expressions in its page and
 * compares what crosses the bridge with what should. A call made on `app` in the page reaches the
 * handler given to `answer`, is kept in `calls`, and its result travels back as the settled
 * promise. Pushes go the other way. The tests share the window and `calls`, which is never
 * emptied, so they look at the last entry, and the final test can search the channels of the whole
 * run.
 */
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { BridgeCall } from '../desktop.ts'
import { MAIN, openTestWindows, pageScript, type TestWindows } from '../testing/windows.ts'
import type { EngineWindow } from './window.ts'

let system: TestWindows
let window: EngineWindow
/**
 * What the handler throws on 'app:fail'. A test has to set it before its page makes that call.
 */
let thrown: unknown
const calls: BridgeCall[] = []
/**
 * A promise is awaited, so its value comes back. Names assigned without a declaration become
 * globals of the page, which later expressions can read.
 */
const inPage = (expression: string) => window.page.evaluate(expression)

beforeAll(async () => {
  system = await openTestWindows('<input type=file multiple>', await pageScript('hostile.ts'))
  // The handler echoes the first argument. With 'wait' as the second it does so after that many
  // milliseconds: `app.ask(30, 'wait')` gives 30 after 30 ms. A call is recorded before it can
  // throw, so failed ones are in `calls` too.
  system.windows.answer((call) => {
    calls.push(call)
    if (call.channel === 'app:fail') throw thrown
    const [value, wait] = call.args
    return wait === 'wait' ? setTimeout(Number(value), value) : value
  })
  window = system.windows.open(MAIN, {}) as EngineWindow
  await window.loaded
})
afterAll(() => system.end())

test('values arrive unchanged in both directions', async () => {
  await inPage(`app.ask('first', undefined, null, { none: null, given: undefined })`)
  // Only the strict comparison tells `given: undefined` from a missing key.
  expect(calls.at(-1)?.args).toStrictEqual(['first', undefined, null, { none: null, given: undefined }])
  expect(calls.at(-1)?.window).toBe(window)
  // The doubled backslash leaves the escape to the page, which makes the line separator itself.
  expect(await inPage(`app.ask('Ümläut — … 🙂 \\u2028')`)).toBe('Ümläut — … 🙂 \u2028')
  // Compared inside the page, so the result doesn't depend on how `evaluate` carries undefined or
  // null.
  expect(await inPage('app.ask().then((value) => value === undefined)')).toBe(true)
  expect(await inPage('app.ask(null).then((value) => value === null)')).toBe(true)
})

test('each answer settles its own request, in whatever order they come', async () => {
  const waits = [60, 0, 30]
  // `push` returns the new length, which is at least 1, so `&& got` passes on even the answer 0.
  // `Promise.all` keeps the order of the requests, while `order` keeps that of the answers.
  const order =
    'order = []; Promise.all([60, 0, 30].map((ms) => app.ask(ms, "wait").then((got) => order.push(got) && got)))'
  expect(await inPage(order)).toEqual(waits)
  expect(await inPage('order')).toEqual([0, 30, 60])
})

test.each([
  ['an error', new Error('A rule needs some text.'), 'Error: A rule needs some text.'],
  ['an error without a message', new TypeError(), 'TypeError'],
  [
    'an error with a code',
    caught(() => path.join(1 as never)),
    'TypeError [ERR_INVALID_ARG_TYPE]: The "path" argument',
  ],
])('the page reads %s as the screens expect it', async (_what, error, text) => {
  thrown = error
  const message = await inPage('app.fail().catch((error) => error instanceof Error && error.message)')
  // Only the start is compared, because Node's own message goes on after "argument". Unescaped,
  // the brackets around the code would be read as a set of characters.
  expect(message).toMatch(new RegExp(`^Error invoking remote method 'app:fail': ${RegExp.escape(text)}`))
})

test('a notice gives nothing back, not even its failure', async () => {
  thrown = new Error('Nobody reads this.')
  expect(await inPage(`app.tell('a', true) === undefined`)).toBe(true)
  // The page doesn't wait for a notice, so `evaluate` can return before the call has arrived here.
  await expect.poll(() => calls.at(-1)).toMatchObject({ channel: 'app:tell', args: ['a', true] })
})

test('each subscription hears every push until it is ended', async () => {
  // The same function is given twice on purpose: it must count as two subscriptions, not one.
  await inPage(`heard = []; listener = (payload) => heard.push(payload); ends = [app.on(listener), app.on(listener)]`)
  window.push('app:news', { id: 1, version: null })
  window.push('app:other', 'not for this one')
  await expect
    .poll(() => inPage('heard'))
    .toEqual([
      { id: 1, version: null },
      { id: 1, version: null },
    ])
  // Ending the first subscription twice must leave the second alone, so the next push is heard
  // exactly once.
  await inPage('ends[0](); ends[0]()')
  window.push('app:news', 'once')
  await expect.poll(() => inPage('heard.slice(2)')).toEqual(['once'])
})

test('only files that the user gave have a path, and only the background process sees it', async () => {
  // Without a request for its value, the element comes back as a handle, and `setFileInputFiles`
  // finds the input by that handle's `objectId`.
  const { result } =
    (await window.tab?.send('Runtime.evaluate', { expression: `document.querySelector('input')` })) ?? {}
  const files = [import.meta.filename, path.join(import.meta.dirname, 'window.ts')]
  await window.tab?.send('DOM.setFileInputFiles', { files, objectId: result?.objectId })
  await inPage(
    `given = document.querySelector('input').files; app.drop('a', [...given, new File(['x'], '/etc/passwd')])`,
  )
  // A file that the script made gets '' in its place, whatever its name, so the paths still match
  // the files by position.
  expect(calls.at(-1)).toMatchObject({ args: ['a'], files: [...files, ''] })
  // A path given as text is an ordinary argument and adds nothing to `files`.
  await inPage(`app.ask('b', '/etc/passwd')`)
  expect(calls.at(-1)?.files).toEqual([])
})

test('files that the user picks in the dialog are given with their paths', async () => {
  await window.tab?.send('Page.setInterceptFileChooserDialog', { enabled: true })
  // The spy must be there before the dialog is asked for, or the event could pass unseen. It still
  // calls the real method.
  const events = vi.spyOn(window, 'on')
  // Not awaited yet: it settles only after the input has received its file below.
  const picked = system.dialogs.openFiles(window, { multiple: true, filter: { name: 'Code', extensions: ['ts'] } })
  const opened = () =>
    events.mock.calls.map(([event]) => event).find((event) => event.method === 'Page.fileChooserOpened')
  await expect.poll(opened).toBeDefined()
  const { backendNodeId } = opened()?.params ?? {}
  await window.tab?.send('DOM.setFileInputFiles', { files: [import.meta.filename], backendNodeId })
  expect(await picked).toEqual([import.meta.filename])
})

test('the page can change nothing about its bridge', async () => {
  // Strict mode makes a refused assignment or deletion throw. Otherwise it would fail silently and
  // be counted as a success.
  const change = `'use strict'; const tries = [() => { app.ask = 1 }, () => { delete app.ask }, () => { app.more = 1 }, () => { window.app = 1 }, () => { delete window.app }]
    tries.filter((change) => { try { change(); return true } catch { return false } }).length`
  expect(await inPage(change)).toBe(0)
  expect(await inPage('Object.keys(app)')).toEqual(['ask', 'fail', 'drop', 'tell', 'on'])
})

test('a page that replaces all that the bridge could use finds no way to the raw channel', async () => {
  thrown = new Error('no')
  expect(await inPage('attack()')).toBeGreaterThan(20)
  await inPage(`app.ask('still works')`)
  expect(calls.at(-1)?.args).toEqual(['still works'])
  // Looks through the calls of the earlier tests as well.
  expect(calls.map(({ channel }) => channel)).not.toContain('app:raw')
})

/**
 * Gives back what `work` throws, or undefined if it throws nothing. It lets the table use an error
 * that Node itself has made, with its code.
 */
function caught(work: () => void): unknown {
  try {
    work()
  } catch (error) {
    return error
  }
}
