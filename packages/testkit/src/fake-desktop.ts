import { randomBytes } from 'node:crypto'
import path from 'node:path'
import type {
  AppWindow,
  Desktop,
  Dialogs,
  Lifecycle,
  LoginItem,
  MenuGroup,
  MenuItem,
  Notifications,
  PathName,
  SecondLaunch,
  SecretStorage,
  Tray,
  TrayItem,
  UpdateClient,
  Windows,
} from '@tolvane/desktop/desktop.ts'
import { seal, unseal } from '@tolvane/desktop/secrets/sealing.ts'
import { SignedUpdates } from '@tolvane/desktop/updates/signed-updates.ts'
import { FakeWindows } from './fake-windows.ts'

/** Everything of a desktop but its windows: a test plays the user and the system, and sees what was asked of them. */
export abstract class FakeSystem implements Desktop {
  abstract readonly windows: Windows
  readonly platform: Desktop['platform'] = 'linux'
  readonly version: string
  isPackaged = false
  commandLine: readonly string[] = []

  readonly lifecycle = new FakeLifecycle(() => this.windows.all())
  readonly dialogs = new FakeDialogs()
  readonly secrets = new FakeSecrets()
  readonly notifications = new FakeNotifications()
  readonly loginItem = new FakeLoginItem()
  /** The real ones. They need a `FakeUpdateFeed`, and the installer is not run. */
  readonly updates: UpdateClient
  updateFetch: typeof globalThis.fetch = globalThis.fetch

  /** Why the desktop shows no icons, or null. */
  trayMissing: string | null = null
  /** Null before it was asked for and once it was removed. */
  tray: FakeTray | null = null
  badge = 0
  menu: readonly MenuGroup[] = []
  online = true
  /** What the system's browser does with a link. A fake mailbox service signs the user in with its `openBrowser`. */
  openBrowser = async (_url: string): Promise<void> => {}
  readonly openedLinks: string[] = []
  readonly shownFiles: string[] = []
  readonly #folder: string
  readonly #paths: Partial<Record<PathName, string>> = {}

  /** All folders lie in this one. */
  constructor(folder: string, version = '0.2.9') {
    this.#folder = folder
    this.version = version
    this.updates = new SignedUpdates({
      version,
      resources: () => this.path('resources'),
      folder: () => path.join(this.path('userData'), 'updates'),
      fetch: (...request) => this.updateFetch(...request),
      install: (installer) => this.lifecycle.install(installer),
    })
  }

  path(name: PathName): string {
    this.#paths[name] ??= path.join(this.#folder, name)
    return this.#paths[name]
  }

  setPath(name: 'userData' | 'sessionData', folder: string): void {
    if (this.#paths[name]) throw new Error(`The folder "${name}" is in use and can't move any more.`)
    this.#paths[name] = folder
  }

  async createTray({ onClick }: { onClick(): void }): Promise<Tray> {
    this.tray = new FakeTray(this.trayMissing, onClick, () => {
      this.tray = null
    })
    return this.tray
  }

  setBadge(count: number): void {
    this.badge = count
  }

  setMenu(menu: readonly MenuGroup[]): void {
    this.menu = menu
  }

  isOnline(): boolean {
    return this.online
  }

  async openLink(url: string): Promise<void> {
    this.openedLinks.push(url)
    await this.openBrowser(url)
  }

  async showFile(file: string): Promise<void> {
    this.shownFiles.push(file)
  }
}

export class FakeDesktop extends FakeSystem {
  readonly windows = new FakeWindows()
}

/** The user picks an item of a menu. */
export function choose(items: readonly (MenuItem | TrayItem)[], label: string): void {
  const item = items.find((candidate) => 'label' in candidate && candidate.label === label)
  if (item?.kind === 'command') item.choose()
  else if (item?.kind === 'check') item.choose(!item.checked)
  else throw new Error(`The menu has nothing to choose that reads "${label}".`)
}

class FakeLifecycle implements Lifecycle {
  isFirstInstance = true
  /** Null while the process lives. */
  exitCode: number | null = null
  relaunched = false
  /** What would run now that the process has ended, or null. */
  installer: string | null = null
  readonly errors: { readonly title: string; readonly text: string }[] = []
  readonly #openWindows: () => readonly AppWindow[]
  readonly #whenAsked: (() => boolean)[] = []
  readonly #whenSure: (() => void | Promise<void>)[] = []
  #whenLaunchedAgain: SecondLaunch | null = null
  #ended: Promise<void> | null = null

  constructor(openWindows: () => readonly AppWindow[]) {
    this.#openWindows = openWindows
  }

  async takeInstanceLock(whenLaunchedAgain: SecondLaunch): Promise<boolean> {
    if (this.isFirstInstance) this.#whenLaunchedAgain = whenLaunchedAgain
    return this.isFirstInstance
  }

  /** The user starts the application once more. */
  launchAgain(): void {
    if (this.#whenLaunchedAgain?.isOutdated()) void this.quit()
    if (this.exitCode === null) this.#whenLaunchedAgain?.comeForward()
  }

  onQuitRequested(listener: () => boolean): void {
    this.#whenAsked.push(listener)
  }

  onQuit(listener: () => void | Promise<void>): void {
    this.#whenSure.push(listener)
  }

  /** Ends when the process has, unless the quit is refused. */
  async quit(): Promise<void> {
    if (this.exitCode === null && this.#whenAsked.every((listener) => listener())) {
      this.exitCode = 0
      this.#ended = this.#end()
    }
    await this.#ended
  }

  async #end(): Promise<void> {
    await Promise.all(this.#openWindows().map((window) => window.close().then(() => window.closed)))
    for (const listener of this.#whenSure) await listener()
  }

  install(installer: string): boolean {
    void this.quit()
    if (this.exitCode === null) return false // it was refused
    this.installer = installer
    return true
  }

  exit(code: number): void {
    this.exitCode ??= code
  }

  relaunch(): void {
    this.relaunched = true
  }

  errorBox(title: string, text: string): void {
    this.errors.push({ title, text })
  }
}

/** Answers as the user would: with the files set here, or by cancelling. */
class FakeDialogs implements Dialogs {
  filesToOpen: string[] = []
  fileToSave: string | null = null
  /** The options of each dialog that was shown. */
  readonly shown: unknown[] = []

  async openFiles(_window: AppWindow, options: Parameters<Dialogs['openFiles']>[1]): Promise<string[]> {
    this.shown.push(options)
    return this.filesToOpen
  }

  async saveFile(_window: AppWindow, options: Parameters<Dialogs['saveFile']>[1]): Promise<string | null> {
    this.shown.push(options)
    return this.fileToSave
  }
}

/** An open keyring. Each has a key of its own, as each machine does. */
export class FakeSecrets implements SecretStorage {
  /** Why there is no keyring, or null. */
  missing: string | null = null
  readonly #key: Buffer

  constructor(key = randomBytes(32)) {
    this.#key = key
  }

  async open(): Promise<string | null> {
    return this.missing
  }

  isAvailable(): boolean {
    return this.missing === null
  }

  seal(text: string): Buffer {
    return seal(this.#openKey(), text)
  }

  unseal(sealed: Buffer): string {
    return unseal(this.#openKey(), sealed)
  }

  #openKey(): Buffer {
    if (this.missing !== null) throw new Error(this.missing)
    return this.#key
  }
}

class FakeNotifications implements Notifications {
  supported = true
  readonly shown: Parameters<Notifications['show']>[0][] = []

  isSupported(): boolean {
    return this.supported
  }

  show(notification: Parameters<Notifications['show']>[0]): void {
    this.shown.push(notification)
  }
}

class FakeLoginItem implements LoginItem {
  #opens = false

  opensAtLogin(): boolean {
    return this.#opens
  }

  setOpenAtLogin(open: boolean): void {
    this.#opens = open
  }
}

class FakeTray implements Tray {
  toolTip = ''
  menu: readonly TrayItem[] = []
  readonly missing: string | null
  readonly click: () => void
  readonly remove: () => void

  constructor(missing: string | null, click: () => void, remove: () => void) {
    this.missing = missing
    this.click = click
    this.remove = remove
  }

  setToolTip(text: string): void {
    this.toolTip = text
  }

  setMenu(items: readonly TrayItem[]): void {
    this.menu = items
  }
}
