import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { FakeGmail } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { freePort } from '@tolvane/testkit/loopback-ports.ts'
import { expect, onTestFinished, vi } from 'vitest'
import type { TolvaneCalls } from '#shared/bridge.ts'
import { boot } from '../../boot.ts'
import { allHandlers } from '../../ipc/all-handlers.ts'

export const GRAPH_IDS = ['11111111-2222-3333-4444-555555555555', 'organizations'] as const
export const GOOGLE_IDS = ['4711.apps.googleusercontent.com', 'fake-client-secret'] as const

/** Both providers' services, and the application without windows. For one test, which asks as a window does. */
export async function mailboxApp() {
  const graph = await FakeGraph.start()
  const gmail = await FakeGmail.start()
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  for (const key of ['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID']) vi.stubEnv(key, undefined)
  for (const key of ['TOLVANE_GOOGLE_CLIENT_ID', 'TOLVANE_GOOGLE_CLIENT_SECRET']) vi.stubEnv(key, undefined)
  vi.stubEnv('TOLVANE_MS_REDIRECT_PORT', String(await freePort()))
  vi.stubEnv('TOLVANE_GOOGLE_REDIRECT_PORT', String(await freePort()))
  const app = new MailboxApp(folder, graph, gmail)
  onTestFinished(async () => {
    await app.process.desktop.lifecycle.quit()
    await Promise.all([graph.close(), gmail.close()])
    vi.unstubAllEnvs()
    rmSync(folder, { recursive: true })
  })
  return app
}

export class MailboxApp {
  readonly graph: FakeGraph
  readonly gmail: FakeGmail
  /** The network takes every request and never answers. */
  isSilent = false
  /** The running process. */
  process: ReturnType<MailboxApp['launch']>
  readonly #folder: string

  constructor(folder: string, graph: FakeGraph, gmail: FakeGmail) {
    this.#folder = folder
    this.graph = graph
    this.gmail = gmail
    this.process = this.launch()
  }

  /** Asks over a channel. */
  async ask<Name extends keyof TolvaneCalls>(
    name: Name,
    ...args: Parameters<TolvaneCalls[Name]>
  ): Promise<Awaited<ReturnType<TolvaneCalls[Name]>>> {
    const handler = this.process.handlers[name] as (...args: unknown[]) => never
    return handler(...args)
  }

  /** Waits for the pass that runs now, such as the one that follows a sign-in. */
  async passEnded(): Promise<void> {
    const { session } = this.process.services
    await expect.poll(() => session.syncState.running).toBe(false)
  }

  async restart(): Promise<void> {
    const { lifecycle, secrets } = this.process.desktop
    await lifecycle.quit()
    this.process = this.launch({ secrets })
  }

  launch(keyring: Partial<Pick<FakeDesktop, 'secrets'>> = {}) {
    const desktop = Object.assign(new FakeDesktop(this.#folder), keyring)
    desktop.isPackaged = true // else it would write the client ids beside the sources
    desktop.openBrowser = (url) => this.#serviceOf(url).openBrowser(url)
    const outside = fakeOutside(desktop)
    const fetch: typeof globalThis.fetch = (url, init) =>
      this.isSilent ? new Promise(() => {}) : this.#serviceOf(String(url)).fetch(url, init)
    const services = boot({ ...outside, fetch })
    return { desktop, clock: outside.clock, services, handlers: allHandlers(services) }
  }

  #serviceOf(url: string): FakeGraph | FakeGmail {
    return url.includes('google') ? this.gmail : this.graph
  }
}

/** With the client ids of both providers, as Setup saves them. */
export async function configuredApp(): Promise<MailboxApp> {
  const app = await mailboxApp()
  await app.ask('saveGraphConfig', ...GRAPH_IDS)
  await app.ask('saveGoogleConfig', ...GOOGLE_IDS)
  return app
}
