import { TestApp } from '@tolvane/testkit/test-app.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TolvaneBridge } from '#shared/bridge.ts'
import { openView } from './windows/main-window.ts'

declare const tolvane: TolvaneBridge // of the page

const app = new TestApp()
beforeAll(() => app.start())
afterAll(() => app.end())

test('the main window shows the view that its address names', async () => {
  const page = await app.mainPage()
  await page.locator('[data-item="tasks"]').click()
  await page.getByRole('heading', { name: 'Tasks' }).waitFor()
  await openView(app.desktop, 'brief')
  await page.getByRole('heading', { name: /brief$/ }).waitFor()
})

test('a page reads what the store holds', async () => {
  const page = await app.mainPage()
  expect(await page.evaluate(() => tolvane.taskCounts())).toMatchObject({ open: 0, done: 0 })
})

test('a quit from the menu can be refused', async () => {
  const asked = vi.fn(() => false)
  app.desktop.lifecycle.onQuitRequested(asked)
  const page = await app.mainPage()
  await page.keyboard.press('Control+q')
  await expect.poll(() => asked).toHaveBeenCalledTimes(1)
  expect(await page.getByRole('heading').count()).toBe(1)
  asked.mockReturnValue(true)
})
