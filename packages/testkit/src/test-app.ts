import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { Outside } from '@tolvane/app/main/outside.ts'
import { startApp } from '@tolvane/app/main/start.ts'
import { COMPOSE_WINDOW, MAIN_WINDOW, WINDOW_KINDS } from '@tolvane/app/main/windows/window-kinds.ts'
import { WHATS_NEW_SEEN_KEY } from '@tolvane/app/shared/whats-new.ts'
import { findBrowser } from '@tolvane/desktop/browser.ts'
import type { MenuGroup, WindowKind, Windows } from '@tolvane/desktop/desktop.ts'
import { createWindows } from '@tolvane/desktop/windows.ts'
import { chromium, type Page } from 'playwright-core'
import { inject } from 'vitest'
import { engineProcess, processEnded } from './engine-process.ts'
import { FakeSystem } from './fake-desktop.ts'
import { fakeOutside } from './fake-outside.ts'
import { WAIT_LIMIT_MS } from './time-limits.ts'

/** The application itself in this process, with real windows, drawn off screen, and with fakes of all that is outside. */
export class TestApp {
  readonly folder = mkdtempSync(path.join(tmpdir(), 'tolvane-app-'))
  readonly #built: string
  desktop: TestDesktop

  /** Only a test finds the built application by itself. */
  constructor(built = inject('built')) {
    this.#built = built
    this.desktop = new TestDesktop(this.folder, built)
  }

  async start(surroundings: Partial<Outside> = {}): Promise<void> {
    await startApp({ ...fakeOutside(this.desktop), ...surroundings })
  }

  /** The installer has replaced the application by that version, and starts it. */
  async startUpdated(version: string, surroundings: Partial<Outside>): Promise<void> {
    await this.#ended()
    const { secrets, isPackaged } = this.desktop
    this.desktop = Object.assign(new TestDesktop(this.folder, this.#built, version), { secrets, isPackaged })
    await this.start(surroundings)
  }

  /** What the main window shows, for Playwright to look at and to use as a person would. */
  mainPage(): Promise<Page> {
    return this.#pageOf(MAIN_WINDOW)
  }

  /** The same for the window of a draft, the latest of them. It may still be on its way. */
  composePage(): Promise<Page> {
    return this.#pageOf(COMPOSE_WINDOW)
  }

  async #pageOf({ name }: WindowKind): Promise<Page> {
    const opened = () => this.desktop.windows.all().findLast(({ kind }) => kind.name === name)
    let window = opened()
    for (; !window; window = opened()) await setTimeout(10)
    await window.loaded
    const address = await window.page.evaluate('location.search')
    const [port] = readFileSync(path.join(this.desktop.path('sessionData'), 'DevToolsActivePort'), 'utf8').split('\n')
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: WAIT_LIMIT_MS })
    const pages = browser.contexts().flatMap((context) => context.pages())
    const page = pages.find((candidate) => new URL(candidate.url()).search === address)
    if (!page) throw new Error(`The ${name} window has closed.`)
    page.setDefaultTimeout(WAIT_LIMIT_MS)
    return page
  }

  /** Closes the windows and removes all that the application has written. */
  async end(): Promise<void> {
    await this.#ended()
    rmSync(this.folder, { recursive: true, maxRetries: 5, retryDelay: 100 })
  }

  async #ended(): Promise<void> {
    const engine = engineProcess(this.desktop.path('sessionData'))
    await this.desktop.lifecycle.quit()
    if (engine) await processEnded(engine)
  }
}

/** A desktop with real windows. */
class TestDesktop extends FakeSystem {
  readonly windows: Windows
  readonly #showMenu: (menu: readonly MenuGroup[]) => void

  constructor(folder: string, built: string, version?: string) {
    super(folder, version)
    const { windows, setMenu } = createWindows({
      browser: findBrowser() ?? '',
      browserFlags: ['--remote-debugging-port=0'],
      offScreen: true,
      kinds: WINDOW_KINDS,
      profile: () => this.path('sessionData'),
      pages: path.join(built, 'renderer'),
      bridgeScript: this.#closeWhatsNew() + readFileSync(path.join(built, 'preload/index.js'), 'utf8'),
      openLink: (url) => this.openLink(url),
      quit: () => this.lifecycle.quit(),
    })
    this.windows = windows
    this.#showMenu = setMenu
  }

  /** It would lie over everything that a test wants to press. The empty page that a window begins with has no storage. */
  #closeWhatsNew(): string {
    const [key, version] = [WHATS_NEW_SEEN_KEY, this.version].map((text) => JSON.stringify(text))
    return `if (location.protocol === 'https:') localStorage.setItem(${key}, ${version});`
  }

  override setMenu(menu: readonly MenuGroup[]): void {
    super.setMenu(menu)
    this.#showMenu(menu)
  }
}
