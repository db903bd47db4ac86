import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import type { FakeWindow } from '@tolvane/testkit/fake-windows.ts'
import { onTestFinished } from 'vitest'
import type { TolvaneBridge } from '#shared/bridge.ts'
import { makeBridge } from '../../../preload/make-bridge.ts'
import { boot, type Services } from '../../boot.ts'
import type { Outside } from '../../outside.ts'
import { MAIN_WINDOW } from '../../windows/window-kinds.ts'
import { allHandlers } from '../all-handlers.ts'
import { registerIpc } from '../register-ipc.ts'

export interface OpenApp {
  /** What a page has as `window.tolvane`. */
  readonly tolvane: TolvaneBridge
  readonly services: Services
  readonly desktop: FakeDesktop
  /** The next process on the same store. */
  restart(): Promise<OpenApp>
}

/** The application on an empty store, with one window. It ends with the test. `surroundings` take the place of fakes. */
export function openApp(surroundings: Partial<Outside> = {}): OpenApp {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  return launch(folder, new FakeDesktop(folder), surroundings)
}

function launch(folder: string, desktop: FakeDesktop, surroundings: Partial<Outside>): OpenApp {
  const services = boot({ ...fakeOutside(desktop), ...surroundings })
  onTestFinished(() => desktop.lifecycle.quit())
  registerIpc(desktop.windows, allHandlers(services))
  const window = desktop.windows.open(MAIN_WINDOW, {})
  return {
    tolvane: bridgeOf(window),
    services,
    desktop,
    async restart() {
      await desktop.lifecycle.quit()
      return launch(folder, Object.assign(new FakeDesktop(folder), { secrets: desktop.secrets }), surroundings)
    },
  }
}

/** What the page of that window has as `window.tolvane`. */
export function bridgeOf(window: FakeWindow): TolvaneBridge {
  return makeBridge({
    request: (channel, args) => window.ask(channel, args),
    notify() {},
    subscribe: () => () => {},
  })
}
