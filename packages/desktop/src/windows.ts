import type { Dialogs, MenuGroup, WindowKind, Windows } from './desktop.ts'
import { FileDialogs } from './window/file-dialogs.ts'
import { planMenu } from './window/menu.ts'
import { WindowList } from './window/window-list.ts'

export interface WindowsOptions {
  /** The program that draws the windows, see `findBrowser`. */
  readonly browser: string
  /** More flags for it. Tests open a debugging port with one, and nothing else should. */
  readonly browserFlags?: readonly string[]
  /** Without a display, and in tests, everything works but nothing is seen. See `hasDisplay`. */
  readonly offScreen: boolean
  /** Every kind that will be opened: the engine wants their sizes before it starts. */
  readonly kinds: readonly WindowKind[]
  /** The engine's own folder. First asked for when the engine starts. */
  profile(): string
  /** The folder with the built screens: `index.html` and what belongs to it. */
  readonly pages: string
  /** The text of the built window bridge, which calls `exposeBridge`. It runs in every page before the page's own code. */
  readonly bridgeScript: string
  /** The user has followed a link out of the page. The address is that of a web page. */
  openLink(url: string): void
  /** The menu's "Quit". */
  quit(): void
}

export interface WindowSystem {
  readonly windows: Windows
  readonly dialogs: Dialogs
  setMenu(menu: readonly MenuGroup[]): void
  /** Closes all windows, and waits until the engine has written its last. */
  closeAll(): Promise<void>
}

export function createWindows(options: WindowsOptions): WindowSystem {
  const { browser, browserFlags = [], offScreen, kinds, bridgeScript } = options
  let menu = planMenu([])
  const windows = new WindowList({
    pages: options.pages,
    engineSetup: () => ({ browser, browserFlags, offScreen, kinds, profile: options.profile() }),
    scripts: () => ({
      bridge: `globalThis.windowMenu = ${JSON.stringify(menu.drawn)};${bridgeScript}`,
      // Strict functions stay hidden from a page that looks at who called it.
      page: `'use strict';${bridgeScript}`,
    }),
    openLink: options.openLink,
    async chooseMenuItem(item, window) {
      await Promise.resolve(menu.works[item]?.run(window, options.quit)).catch(() => {})
    },
  })
  return {
    windows,
    dialogs: new FileDialogs(),
    setMenu(groups) {
      menu = planMenu(groups)
    },
    closeAll: () => windows.closeAll(),
  }
}

/** Whether this machine can show windows to anybody. */
export function hasDisplay(): boolean {
  return process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
}
