import { existsSync } from 'node:fs'
import path from 'node:path'
import { findBrowser } from './browser.ts'
import { setBadge } from './bus/badge.ts'
import { BusNotifications } from './bus/notifications.ts'
import { sessionBus } from './bus/session-bus.ts'
import { createTray } from './bus/tray.ts'
import type { Desktop, WindowKind } from './desktop.ts'
import { isOnline } from './online.ts'
import { openLink, showFile } from './open-outside.ts'
import { showErrorBox } from './process/error-box.ts'
import { Folders } from './process/folders.ts'
import { ProcessLifecycle } from './process/lifecycle.ts'
import { loginItem } from './process/login-item.ts'
import { ownCommand } from './process/own-command.ts'
import { keyringEntry } from './secrets/keyring.ts'
import { KeyringStorage } from './secrets/secret-storage.ts'
import { SignedUpdates } from './updates/signed-updates.ts'
import { createWindows, hasDisplay } from './windows.ts'

export interface DesktopOptions {
  /** Names the per-user folders, the key in the keyring and the login item. */
  readonly name: string
  readonly version: string
  /** The folder of the application's own `package.json`. A packaged application has no `src` in it. */
  readonly appFolder: string
  /** Every kind of window that will be opened. */
  readonly windowKinds: readonly WindowKind[]
  /** The folder with the built screens. */
  readonly pages: string
  /** The text of the built window bridge. */
  readonly bridgeScript: string
}

/** The desktop of the machine that this process runs on. Call it once, at the very start. */
export function openDesktop({ name, version, appFolder, windowKinds, pages, bridgeScript }: DesktopOptions): Desktop {
  const isPackaged = !existsSync(path.join(appFolder, 'src'))
  const bus = sessionBus()
  const folders = new Folders(name, appFolder)
  const lifecycle = new ProcessLifecycle(
    () => folders.path('userData'),
    () => closeAll(),
  )
  const { windows, dialogs, setMenu, closeAll } = createWindows({
    browser: findBrowser() ?? endWithoutBrowser(name),
    offScreen: !hasDisplay(),
    kinds: windowKinds,
    profile: () => folders.path('sessionData'),
    pages,
    bridgeScript,
    openLink: followLink,
    quit: () => lifecycle.quit(),
  })
  return {
    platform: PLATFORMS[process.platform] ?? 'linux',
    isPackaged,
    version,
    commandLine: process.argv.slice(2),
    path: (folder) => folders.path(folder),
    setPath: (which, folder) => folders.setPath(which, folder),
    lifecycle,
    windows,
    dialogs,
    setMenu,
    secrets: new KeyringStorage(() => keyringEntry(bus, name, 'master-key')),
    notifications: new BusNotifications(bus, name),
    // From its source folder it reads what lies there.
    loginItem: loginItem(name, ownCommand(), isPackaged ? null : process.cwd()),
    updates: new SignedUpdates({
      version,
      resources: () => folders.path('resources'),
      folder: () => path.join(folders.path('userData'), 'updates'),
      fetch: globalThis.fetch,
      install: (installer) => lifecycle.install(installer),
    }),
    createTray: (options) => createTray(bus, options),
    setBadge: (count) => void setBadge(bus, `${name.toLowerCase()}.desktop`, count),
    isOnline,
    openLink,
    showFile: (file) => showFile(bus, file),
  }
}

const PLATFORMS: Partial<Record<NodeJS.Platform, Desktop['platform']>> = { darwin: 'macos', win32: 'windows' }

/** Where a page wants to lead: web addresses go to the system's browser, all others nowhere. */
function followLink(url: string): void {
  const { protocol } = URL.parse(url) ?? {}
  if (protocol !== 'https:' && protocol !== 'http:') return
  openLink(url).catch((error: Error) => console.warn('[link] the browser was not opened:', error.message))
}

function endWithoutBrowser(name: string): never {
  const advice = 'Its windows need Chromium, Chrome, Edge or Brave. Install one of them and start again.'
  showErrorBox(`${name} cannot start`, advice)
  process.exit(1)
}
