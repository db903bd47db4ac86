/**
 * What the application asks of the operating system and of the engine that draws its windows. Nothing outside this
 * package knows how a window or a system service comes about, so another platform could stand behind these types.
 *
 * A service that the machine doesn't have never fails or hangs the start: it says so, and the rest goes on.
 */
export interface Desktop {
  readonly platform: 'linux' | 'macos' | 'windows'
  /** False while the application runs from its source folder. */
  readonly isPackaged: boolean
  readonly version: string
  /** What stood on the command line after the program. */
  readonly commandLine: readonly string[]
  /** The first request for a folder fixes it for the life of the process. */
  path(name: PathName): string
  setPath(name: 'userData' | 'sessionData', folder: string): void

  readonly lifecycle: Lifecycle
  readonly windows: Windows
  readonly dialogs: Dialogs
  readonly secrets: SecretStorage
  readonly notifications: Notifications
  readonly loginItem: LoginItem
  readonly updates: UpdateClient
  /** Fails only when the image, an 8-bit RGBA PNG file, can't be read. */
  createTray(options: { readonly title: string; readonly image: string; onClick(): void }): Promise<Tray>
  /** The number on the application's icon in the dock or launcher, where the desktop shows one. */
  setBadge(count: number): void
  /** The menu of every window, and the keys that work in each. Set it before the first window opens. */
  setMenu(menu: readonly MenuGroup[]): void

  isOnline(): boolean
  /** Only web and mail addresses are opened. */
  openLink(url: string): Promise<void>
  /** Shows the file in the system's file manager. */
  showFile(file: string): Promise<void>
}

/**
 * `userData`: the store and all else that lasts. `sessionData`: what the engine keeps of its pages. `resources`: files
 * that came with a packaged application. `app`: the folder of the application's own `package.json`.
 */
export type PathName = 'userData' | 'sessionData' | 'logs' | 'temp' | 'resources' | 'app'

export interface Lifecycle {
  /** False when the application already runs for this data folder; it has then been told of this launch. */
  takeInstanceLock(whenLaunchedAgain: SecondLaunch): Promise<boolean>
  /** Any listener can refuse a quit by returning false. */
  onQuitRequested(listener: () => boolean): void
  /** The quit is certain: the last moment to stop and close things. Listeners run in their order, and are waited for. */
  onQuit(listener: () => void | Promise<void>): void
  /** Asks to quit: closes the windows and ends the process, unless a listener refuses. */
  quit(): void
  /** Ends the process at once; no listener runs. */
  exit(code: number): void
  /** Starts the application again once this process has ended. Quitting is the caller's. */
  relaunch(): void
  /** Waits until the user has read it. Works before any window. */
  errorBox(title: string, text: string): void
}

/** What the first process does about another launch. */
export interface SecondLaunch {
  /** Whether the new process is to take its place: then it quits, unless a listener refuses. */
  isOutdated(): boolean
  /** It stays. */
  comeForward(): void
}

export interface Windows {
  /** Starts the engine early, so that the first window is there sooner. */
  prepare(kind: WindowKind): void
  /** What the prepared window says until it is opened. */
  explain(text: string): void
  /** The window is dark and empty until its page is first drawn. */
  open(kind: WindowKind, address: PageAddress): AppWindow
  /** The oldest first. */
  all(): readonly AppWindow[]
  focused(): AppWindow | null
  /** A window has gained the focus, from another one of ours too. */
  onFocus(listener: () => void): void
  /** Answers what pages ask over the bridge. A failure reaches the page as text, with the channel's name before it. */
  answer(handler: (call: BridgeCall) => unknown): void
  /** The last window has closed. */
  onAllClosed(listener: () => void): void
}

export interface WindowKind {
  /** Tells the kinds apart: each remembers its own size and place. Letters only. */
  readonly name: string
  readonly title: string
  readonly size: Size
  readonly leastSize: Size
}

export interface Size {
  readonly width: number
  readonly height: number
}

/** Every window shows the one page of the screens; query and hash say what it shows of them. */
export interface PageAddress {
  readonly query?: Readonly<Record<string, string>>
  readonly hash?: string
}

export interface AppWindow {
  /** Never given twice while the process lives. */
  readonly id: number
  readonly kind: WindowKind
  /** The page has loaded for the first time, or was closed before. Fails with the reason why no window could open. */
  readonly loaded: Promise<void>
  readonly closed: Promise<void>
  /** Raises the window, restores it if it is minimised, and gives it the keyboard. */
  focus(): Promise<void>
  setHash(hash: string): Promise<void>
  /** Sends a push to the page; one that has not subscribed drops it. */
  push(channel: string, payload: unknown): void
  /** While `refusal` answers true, the user and `close` can't close the window. Returns what takes it back. */
  refuseClose(refusal: () => boolean): () => void
  /** Asks the page to close, which can still send what it has to save. */
  close(): Promise<void>
  /** The window's page, for the checking modes and tests. */
  readonly page: PageControl
}

export interface PageControl {
  /** Runs an expression in the page and gives its value, which must be plain data. Promises are waited for. */
  evaluate(expression: string): Promise<unknown>
  /** The page as a PNG image. */
  capture(): Promise<Buffer>
  /** Keys, characters and mouse arrive as a person's do. `modifiers` are "alt", "control", "meta", "shift". */
  pressKey(key: string, modifiers?: readonly string[]): Promise<void>
  typeText(text: string): Promise<void>
  moveMouse(x: number, y: number): Promise<void>
  clickMouse(x: number, y: number, button?: 'left' | 'right'): Promise<void>
  onConsole(listener: (line: ConsoleLine) => void): void
  reload(): Promise<void>
}

export interface ConsoleLine {
  readonly level: 'debug' | 'info' | 'warning' | 'error'
  readonly text: string
  /** Where the line was written, when the page says so. */
  readonly source?: string
  readonly line?: number
}

export interface BridgeCall {
  /** The window that asks. The page can neither see nor set it. */
  readonly window: AppWindow
  readonly channel: string
  readonly args: readonly unknown[]
  /** Where the files lie that came with the call. The page can't name a path; a file made in the page has ''. */
  readonly files: readonly string[]
}

export interface Dialogs {
  /** The chosen files; none when the user cancels. */
  openFiles(window: AppWindow, options: { readonly multiple: boolean; readonly filter?: FileFilter }): Promise<string[]>
  /** The chosen path, or null when the user cancels. The user has agreed to replace a file that is there. */
  saveFile(
    window: AppWindow,
    options: { readonly proposedName: string; readonly title?: string; readonly filter?: FileFilter },
  ): Promise<string | null>
}

export interface FileFilter {
  readonly name: string
  /** Without the dot. */
  readonly extensions: readonly string[]
}

export interface SecretStorage {
  /**
   * Opens the system's keyring, which may ask the user to unlock it. Gives null, or the reason why there is none. With
   * `hasSealed`, something is sealed already: a keyring that lacks the key is then another one, and gets no new key.
   */
  open(hasSealed: boolean): Promise<string | null>
  isAvailable(): boolean
  /** Both work at once while the storage is available, and throw otherwise. */
  seal(text: string): Buffer
  unseal(sealed: Buffer): string
}

export interface Notifications {
  /** Whether the desktop shows any, as it was last told. */
  isSupported(): boolean
  show(notification: { readonly title: string; readonly body: string; onClick?(): void }): void
}

export interface LoginItem {
  opensAtLogin(): boolean
  /** The application then starts with `--hidden`. */
  setOpenAtLogin(open: boolean): void
}

/**
 * Newer versions of this application, from the feed that its package names. Nothing is downloaded or installed unasked, and
 * nothing that the publisher has not signed is kept or started.
 */
export interface UpdateClient {
  /** What is newer than this version, or null. Where the package names no feed, the failure says "app-update.yml". */
  check(): Promise<Release | null>
  /** Fetches what the last check found. */
  download(options: DownloadOptions): Promise<void>
  /**
   * Quits, lets the user go through the installer, and starts the application again. It fails once or not at all; after
   * `signal` it quits no more.
   */
  install(signal: AbortSignal): Promise<void>
}

export interface Release {
  readonly version: string
  /** Both as the publisher wrote them, and not looked at. */
  readonly name?: unknown
  readonly notes?: unknown
}

export interface DownloadOptions {
  readonly signal: AbortSignal
  onProgress(progress: DownloadProgress): void
}

export interface DownloadProgress {
  readonly percent: number
  /** In bytes, like `total`. */
  readonly transferred: number
  readonly total: number
  readonly bytesPerSecond: number
}

export interface Tray {
  /** Why there was no icon at first, or null. It still comes when a panel that takes icons does. */
  readonly missing: string | null
  setToolTip(text: string): void
  /** A check item turns over by itself when it is chosen. */
  setMenu(items: readonly TrayItem[]): void
  remove(): void
}

export interface MenuGroup {
  /** "&" stands before the letter that opens the menu with Alt. */
  readonly label: string
  readonly items: readonly MenuItem[]
}

/** An item of the application's menu. */
export type MenuItem =
  | { readonly kind: 'separator' }
  | {
      readonly kind: 'command'
      readonly label: string
      /** Such as "Ctrl+Shift+R". */
      readonly accelerator?: string
      choose(): void
    }
  /** Something that the desktop layer does itself, with the usual label and key unless others are given. */
  | { readonly kind: 'role'; readonly role: MenuRole; readonly label?: string; readonly accelerator?: string }

export type TrayItem =
  | { readonly kind: 'separator' }
  | { readonly kind: 'text'; readonly label: string }
  | { readonly kind: 'command'; readonly label: string; choose(): void }
  | { readonly kind: 'check'; readonly label: string; readonly checked: boolean; choose(checked: boolean): void }

export type MenuRole =
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'select-all'
  | 'close-window'
  | 'quit'
  | 'reload'
  | 'force-reload'
  | 'developer-tools'
  | 'reset-zoom'
  | 'zoom-in'
  | 'zoom-out'
  | 'full-screen'
