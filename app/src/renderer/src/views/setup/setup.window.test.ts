import { FakeGmail } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { freePort } from '@tolvane/testkit/loopback-ports.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test, vi } from 'vitest'

const MAILBOXES = [
  { name: 'Outlook', service: FakeGraph, ids: ['11111111-2222-3333-4444-555555555555', 'common'] },
  { name: 'Gmail', service: FakeGmail, ids: ['4711.apps.googleusercontent.com', 'fake-client-secret'] },
] as const

const PROFILE = ['COO', 'Northwind Traders', 'Vellmark, Canada', 'a regional industrial distributor']

test.each(MAILBOXES)(
  'a new user gets from the first start to their $name by keys alone',
  async ({ name, ...mailbox }) => {
    const service = await mailbox.service.start()
    onTestFinished(() => service.close())
    service.mailbox.add({ subject: 'Invoice 4711' })
    const page = await firstStart(service)
    await page.setViewportSize({ width: 1024, height: 640 })

    await page.getByLabel('Your role').focus()
    for (const text of PROFILE) {
      expect(await page.locator(':focus').inputValue()).toBe('') // what is shipped says nothing about this user
      await page.keyboard.type(text)
      await page.keyboard.press('Tab')
    }
    await page.keyboard.press('Enter')
    const next = page.getByLabel('Application (client) ID')
    await expect.poll(async () => (await next.boundingBox())?.y).toBeLessThan(600) // in view

    await choose(page, name)
    await tabTo(page, name === 'Gmail' ? 'Client ID' : 'Application (client) ID')
    await page.keyboard.type(mailbox.ids[0])
    await page.keyboard.press('Tab')
    await page.keyboard.type(mailbox.ids[1])
    await page.keyboard.press('Enter')

    await choose(page, 'Sign in')
    await choose(page, 'Connect Codex')
    await choose(page, 'I reviewed these limits')
    await choose(page, 'Open Triage')
    await page.locator('main').getByText('Invoice 4711').first().waitFor() // the agents have read it meanwhile
  },
)

/** The application on a machine that has never seen it, where Codex is installed and not signed in. */
async function firstStart(service: FakeGraph | FakeGmail): Promise<Page> {
  const agents = new CommandLineAgents()
  agents.codex.change({ signedIn: false })
  vi.stubEnv('PATH', agents.path)
  vi.stubEnv('DISPLAY', ':0') // Codex opens a browser to sign in
  for (const key of ['MS_CLIENT_ID', 'MS_TENANT_ID', 'GOOGLE_CLIENT_ID', 'GOOGLE_CLIENT_SECRET']) {
    vi.stubEnv(`TOLVANE_${key}`, undefined)
  }
  for (const key of ['MS_REDIRECT_PORT', 'GOOGLE_REDIRECT_PORT']) {
    vi.stubEnv(`TOLVANE_${key}`, String(await freePort()))
  }
  const app = new TestApp()
  onTestFinished(async () => {
    await app.end()
    agents.remove()
    vi.unstubAllEnvs()
  })
  app.desktop.isPackaged = true // else it would write the client ids beside the sources
  app.desktop.openBrowser = service.openBrowser
  await app.start({ fetch: service.fetch })
  const page = await app.mainPage()
  return page
}

/** Presses the button that comes next by this name. A step that is finished leaves the focus on the next one. */
async function choose(page: Page, button: string): Promise<void> {
  await tabTo(page, button)
  await page.keyboard.press('Enter')
}

/** Walks on with Tab alone, and not far. */
async function tabTo(page: Page, name: string): Promise<void> {
  const control = page.getByRole('button', { name, exact: true }).or(page.getByLabel(name, { exact: true }))
  await control.waitFor()
  for (let stops = 0; stops < 20; stops++) {
    if (await control.evaluate((element) => element === element.ownerDocument.activeElement)) return
    await page.keyboard.press('Tab')
  }
  throw new Error(`Tab doesn’t lead to "${name}".`)
}
