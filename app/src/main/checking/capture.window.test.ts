import type { AppWindow } from '@tolvane/desktop/desktop.ts'
import { MAIN, openTestWindows, type TestWindows } from '@tolvane/desktop/testing/windows.ts'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { driveCapture } from './capture.ts'
import { resolve } from './page-scripts.ts'

const HTML = `
  <h2 id=tabs>FYI 3 Drafts 12</h2>
  <div id=strip><span id=fyi>FYI</span><span id=drafts> Drafts 12</span></div>
  <a id=first>Open</a><button id=second>Open</button>
  <p id=paragraph>Only a paragraph</p>
  <button id=quoted>Say "hi" \\ it's</button>
  <input id=field>
  <div style="height: 3000px"></div>
  <button id=far>Far away</button>
  <button id=outside style="position: fixed; left: -500px">Outside</button>
  <div id=source draggable=true>Source</div><div id=goal>Goal</div>`

/** Notes every event that the steps are meant to cause. */
const SCRIPT = `
  events = []
  for (const type of ['click', 'contextmenu', 'dragstart', 'dragover', 'drop', 'dragend'])
    addEventListener(type, (event) => events.push(type + ' ' + event.target.id))
  addEventListener('keydown', (event) => event.ctrlKey && events.push('ctrl ' + event.key))`

let system: TestWindows
let window: AppWindow
const events = () => window.page.evaluate('events.splice(0)')

beforeAll(async () => {
  system = await openTestWindows(HTML, SCRIPT)
  window = system.windows.open(MAIN, {})
  await window.loaded
})
afterAll(() => system.end())
afterEach(() => void vi.restoreAllMocks())

test.each([
  ['text=FYI', 'fyi'], // and not the strip around it, which begins with the same word
  ['text=Drafts', 'drafts'], // with a count behind it
  ['text=Open', 'first'], // the first of two as short
  ['text=Say "hi" \\ it\'s', 'quoted'],
  ['text=Only a paragraph', null],
  ['text=fyi', null],
  ['#strip > span', 'fyi'],
  ['[id="goal"]', 'goal'],
])('%s means %s', async (target, id) => {
  expect(await window.page.evaluate(`${resolve(target)}?.id ?? null`)).toBe(id)
})

test('the steps reach the page as a person would', async () => {
  await driveCapture(window, 'click:#field; type:Grüße 🙂; control+k; click:text=Far away; rightclick:#fyi; wait:')
  expect(await window.page.evaluate('field.value')).toBe('Grüße 🙂')
  expect(await events()).toEqual(['click field', 'ctrl k', 'click far', 'contextmenu fyi'])
  await driveCapture(window, 'drag:#source|#goal; hover:#drafts')
  expect(await events()).toEqual(['dragstart source', 'dragover goal', 'drop goal', 'dragend source'])
  expect(await window.page.evaluate(`document.querySelector('#drafts:hover') !== null`)).toBe(true)
})

test('a step without its target is said and skipped', async () => {
  const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await driveCapture(
    window,
    'click:#none; click:#outside; hover:#none; scroll:#none; rightclick:#none; drag:#none|#goal',
  )
  expect(warnings.mock.calls.flat()).toEqual([
    '[capture] no element matched #none, skipping click',
    '[capture] no element matched #outside, skipping click',
    '[capture] no element matched #none, skipping hover',
    '[capture] no element matched #none, skipping scroll',
    '[capture] no element matched #none, skipping rightclick',
    '[capture] drag #none -> #goal matched nothing, skipped',
  ])
  expect(await events()).toEqual([])
})
