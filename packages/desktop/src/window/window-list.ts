/*
 * Keeps the application's windows in step with the engine's tabs. A window enters the list at once
 * in `open`, and its tab follows through `#fill`, either new from the host or already waiting from
 * `prepare`. Events of the engine find their window by the tab it holds at that time. A closed tab
 * takes its window out of the list, while a lost one is replaced under the same window. Windows
 * leave through `#remove`, which also sees to the focus and to the listeners for the last one.
 */
import type { BridgeCall, PageAddress, WindowKind, Windows } from '../desktop.ts'
import { EngineHost } from '../engine/engine-host.ts'
import { explainingAddress } from '../engine/start-address.ts'
import type { EngineSetup } from '../engine/start-engine.ts'
import type { Tab } from '../engine/tab.ts'
import { ORIGIN } from './page-files.ts'
import { answerRequest } from './page-requests.ts'
import { EngineWindow, type Surroundings } from './window.ts'

export interface ListOptions extends Omit<Surroundings, 'answer' | 'focusChanged'> {
  /** The folder with the built screens. */
  readonly pages: string
  engineSetup(): EngineSetup
}

export class WindowList implements Windows {
  readonly #host: EngineHost
  readonly #surroundings: Surroundings
  readonly #whenAllClosed: (() => void)[] = []
  readonly #whenFocused: (() => void)[] = []
  #windows: readonly EngineWindow[] = []
  #prepared: { readonly kind: WindowKind; readonly tab: Promise<Tab> } | null = null
  #focused: EngineWindow | null = null
  #lastId = 0
  #isEnding = false
  /**
   * Stands in until `answer` sets the real handler, so an early call fails with a reason.
   */
  #answer: (call: BridgeCall) => unknown = () => {
    throw new Error('The application is still starting.')
  }

  constructor(options: ListOptions) {
    this.#host = new EngineHost(options.engineSetup, {
      on: (event, tab) => this.#windowOf(tab)?.on(event, tab),
      onRequest: (request, engine) => {
        // The main frame of a tab has the ID of its target. A frame inside the page matches no
        // window, and `answerRequest` then refuses it a document.
        const window = this.#windows.find(({ tab }) => tab?.targetId === request.frameId)
        answerRequest(request, engine, options.pages, window ?? null)
      },
      onClosed: (tab) => this.#close(tab),
      onLost: (tab) => this.#replace(tab),
    })
    this.#surroundings = {
      ...options,
      openLink: (url) => {
        if (leadsToWeb(url)) options.openLink(url)
      },
      // Looks the handler up at each call, so one that is set later also reaches windows that are
      // already open.
      answer: (call) => this.#answer(call),
      focusChanged: (window, hasFocus) => {
        // When the focus moves from A to B, B may tell of it first. A's loss must not clear it
        // then.
        if (!hasFocus && this.#focused !== window) return // another has it already
        this.#focused = hasFocus ? window : null
        if (hasFocus) for (const listener of this.#whenFocused) listener()
      },
    }
  }

  prepare(kind: WindowKind): void {
    if (this.#windows.length > 0 || this.#prepared) return
    const tab = this.#host.open(kind)
    tab.catch(() => {}) // told by the window that will want it
    this.#prepared = { kind, tab }
  }

  explain(text: string): void {
    const prepared = this.#prepared
    prepared?.tab
      .then((tab) => tab.send('Page.navigate', { url: explainingAddress(prepared.kind, text) }))
      .catch(() => {}) // it has closed
  }

  open(kind: WindowKind, address: PageAddress): EngineWindow {
    const window = new EngineWindow(++this.#lastId, kind, address, this.#surroundings)
    this.#windows = [...this.#windows, window]
    // A prepared tab of another kind stays where it is, for a later `open`.
    const prepared = this.#prepared?.kind.name === kind.name ? this.#prepared.tab : null
    if (prepared) this.#prepared = null
    this.#fill(window, prepared ?? this.#host.open(kind))
    return window
  }

  all(): readonly EngineWindow[] {
    return this.#windows
  }

  focused(): EngineWindow | null {
    return this.#focused
  }

  onFocus(listener: () => void): void {
    this.#whenFocused.push(listener)
  }

  answer(handler: (call: BridgeCall) => unknown): void {
    this.#answer = handler
  }

  onAllClosed(listener: () => void): void {
    this.#whenAllClosed.push(listener)
  }

  async closeAll(): Promise<void> {
    // Must come before the closing: an engine that dies meanwhile would otherwise have its windows
    // opened again by `#replace`.
    this.#isEnding = true
    await Promise.all(
      this.#windows.map(async (window) => {
        await window.close()
        // `close` settles once the page was asked. Only `closed` tells that the window has ended,
        // and the engine has to outlast that.
        await window.closed
      }),
    )
    await this.#host.end()
  }

  async #fill(window: EngineWindow, coming: Promise<Tab>): Promise<void> {
    try {
      const tab = await coming
      // A tab that closed before `show` belonged to no window yet, so `#close` could not find this
      // one.
      if (tab.isOpen) window.show(tab)
      else this.#remove(window)
    } catch (error) {
      this.#remove(window, (error as Error).message)
    }
  }

  #windowOf(tab: Tab): EngineWindow | undefined {
    return this.#windows.find((window) => window.tab === tab)
  }

  #close(tab: Tab): void {
    const window = this.#windowOf(tab)
    if (window) this.#remove(window)
    else this.#prepared = null
  }

  /** The engine broke down. The same window comes again, with the page it showed, unless all of them are closing. */
  #replace(tab: Tab): void {
    const window = this.#windowOf(tab)
    if (window && this.#isEnding) this.#remove(window)
    else if (window) {
      // Must precede `#fill`: it makes the new promise for the tab, which `show` then resolves.
      window.lose()
      this.#fill(window, this.#host.open(window.kind))
    } else this.#prepared = null
  }

  #remove(window: EngineWindow, reason?: string): void {
    // Makes a new array, so a list that `all` gave out earlier doesn't change under its reader.
    this.#windows = this.#windows.filter((other) => other !== window)
    if (this.#focused === window) this.#focused = null
    window.end(reason)
    // Runs each time the list becomes empty, not just the first time.
    if (this.#windows.length === 0) for (const listener of this.#whenAllClosed) listener()
  }
}

/** A link to anything but a web page, or to one of ours, leads nowhere. */
function leadsToWeb(address: string): boolean {
  const url = URL.parse(address)
  return url !== null && ['http:', 'https:'].includes(url.protocol) && url.origin !== ORIGIN
}
