import type { Outside } from '@tolvane/app/main/outside.ts'
import { SEND_UNDO_MS } from '@tolvane/core/repos/compose/compose.ts'
import { vi } from 'vitest'
import { FakeClock } from './fake-clock.ts'
import { FakeGmail } from './gmail/fake-gmail.ts'
import { FakeGraph } from './graph/fake-graph.ts'
import { freePort } from './loopback-ports.ts'
import { TestApp } from './test-app.ts'
import { WAIT_LIMIT_MS } from './time-limits.ts'

const CONNECTING = {
  microsoft: `tolvane.saveGraphConfig('11111111-2222-3333-4444-555555555555', 'organizations')
    .then(() => tolvane.connectMailbox('microsoft'))`,
  google: `tolvane.saveGoogleConfig('4711.apps.googleusercontent.com', 'fake-client-secret')
    .then(() => tolvane.connectMailbox('google'))`,
}

/**
 * The application in a real window, with a mailbox of that provider. `fill` puts the mail there that it begins with. Time
 * passes for the screens alone, until the test moves `clock`: a mail that is sent waits for that.
 */
export async function openMailWindow<Provider extends 'microsoft' | 'google'>(
  provider: Provider,
  fill: (mailbox: ServiceOf<Provider>['mailbox']) => void,
  surroundings: Partial<Outside> = {},
) {
  const service = (provider === 'google' ? await FakeGmail.start() : await FakeGraph.start()) as ServiceOf<Provider>
  fill(service.mailbox)
  vi.stubEnv('TOLVANE_MS_REDIRECT_PORT', String(await freePort()))
  vi.stubEnv('TOLVANE_GOOGLE_REDIRECT_PORT', String(await freePort()))
  const clock = new FakeClock(new Date())
  const app = new TestApp()
  app.desktop.isPackaged = true // else the client ids would be kept beside the sources
  app.desktop.openBrowser = service.openBrowser
  await app.start({ fetch: service.fetch, clock, ...surroundings })
  const page = await app.mainPage()
  await page.evaluate(CONNECTING[provider])
  /** Then all that has come in is in the store. A pass under way gives null: it may have read that folder before. */
  const sync = () => vi.waitUntil(() => page.evaluate('tolvane.syncNow()'), { timeout: WAIT_LIMIT_MS })
  /** Then what was sent leaves. */
  const undoTimeOver = () => clock.advance(SEND_UNDO_MS)
  const end = async () => {
    await app.end()
    await service.close()
    vi.unstubAllEnvs()
  }
  return { app, page, service, clock, sync, undoTimeOver, end }
}

type ServiceOf<Provider> = Provider extends 'google' ? FakeGmail : FakeGraph
