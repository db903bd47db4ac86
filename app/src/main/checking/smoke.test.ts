/*
 * Checks the printed lines and the exit code of the smoke run, with a fake window that answers
 * with a prepared report for each view.
 */
import { FakeWindows } from '@tolvane/testkit/fake-windows.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { MAIN_WINDOW } from '../windows/window-kinds.ts'
import { smokeTest } from './smoke.ts'

/**
 * Passes by the narrowest margin, as 41 characters are one more than the 40 that fail. The quotes
 * in the heading show that it is printed as JSON.
 */
const DRAWN = { mounted: true, chrome: true, heading: 'The "daily" brief', chars: 41 }

afterEach(() => void vi.restoreAllMocks())

test('each view gets its line, and one that drew too little fails the run', async () => {
  const lines = vi.spyOn(console, 'log').mockImplementation(() => {})
  const window = new FakeWindows().open(MAIN_WINDOW, {})
  // Each report after the first spoils one field, so each condition is shown to fail a view by
  // itself.
  const reports: Record<string, object> = {
    brief: DRAWN,
    short: { ...DRAWN, chars: 40 },
    headless: { ...DRAWN, heading: '' },
    bare: { ...DRAWN, chrome: false },
  }
  // Looks up the hash at the moment of the question, so the answer follows the view that smokeTest
  // has just set.
  window.page.answer = () => reports[window.hash]
  const exit = vi.fn()
  await smokeTest(window, Object.keys(reports), exit)
  expect(lines.mock.calls.flat()).toEqual([
    '[smoke] ok   brief     mounted=true chrome=true chars=41 h1="The \\"daily\\" brief"',
    '[smoke] FAIL short     mounted=true chrome=true chars=40 h1="The \\"daily\\" brief"',
    '[smoke] FAIL headless  mounted=true chrome=true chars=41 h1=""',
    '[smoke] FAIL bare      mounted=true chrome=false chars=41 h1="The \\"daily\\" brief"',
    '[smoke] 3 of 4 did not render: short, headless, bare',
  ])
  expect(exit).toHaveBeenCalledExactlyOnceWith(1)
})

test('no views at all is a pass', async () => {
  const lines = vi.spyOn(console, 'log').mockImplementation(() => {})
  const exit = vi.fn()
  await smokeTest(new FakeWindows().open(MAIN_WINDOW, {}), [], exit)
  expect(lines).toHaveBeenCalledExactlyOnceWith('[smoke] all 0 views rendered')
  expect(exit).toHaveBeenCalledExactlyOnceWith(0)
})
