import type { Protocol } from 'devtools-protocol'
import type { AppWindow, BridgeCall, PageAddress, WindowKind } from '../desktop.ts'
import type { EngineEvent } from '../engine/engine.ts'
import type { Tab } from '../engine/tab.ts'
import type { FromWindow } from '../page/messages.ts'
import { encode } from '../page/plain-data.ts'
import { answerCall } from './answer-call.ts'
import { EnginePage } from './page-control.ts'
import { ORIGIN, PAGE } from './page-files.ts'
import { PageWorld, WORLD_NAME } from './page-world.ts'
import { keepLeastSize } from './window-size.ts'

/** A page that crashes again so soon would do so for ever. The engine's own page then offers to load it once more. */
const CRASH_PAUSE_MS = 10_000

/** What a window needs of the application around it. */
export interface Surroundings {
  /** Both run in every page before its own code, one in the bridge's world, the other in the page's. */
  scripts(): { readonly bridge: string; readonly page: string }
  answer(call: BridgeCall): unknown
  openLink(url: string): void
  chooseMenuItem(item: number, window: EngineWindow): void
  focusChanged(window: EngineWindow, hasFocus: boolean): void
}

/** A window of the application. The engine's window that shows it can crash, and is then replaced by another. */
export class EngineWindow implements AppWindow {
  readonly id: number
  readonly kind: WindowKind
  readonly page: EnginePage
  readonly loaded: Promise<void>
  readonly closed: Promise<void>
  /** All is in place that must be there before the page. */
  ready: Promise<unknown> = Promise.resolve()
  /** The engine's window, and the bridge's world in the page that it shows now. */
  tab: Tab | null = null
  world: PageWorld | null = null
  readonly #surroundings: Surroundings
  readonly #refusals = new Set<() => boolean>()
  readonly #end = Promise.withResolvers<void>()
  #url: string
  #nextTab = later<Tab>()
  #nextLoad = later<void>()
  #crashedAt = Number.NEGATIVE_INFINITY

  constructor(id: number, kind: WindowKind, address: PageAddress, surroundings: Surroundings) {
    this.id = id
    this.kind = kind
    this.page = new EnginePage(
      () => this.#nextTab.promise,
      () => this.reload(),
    )
    this.loaded = this.#nextLoad.promise
    this.closed = this.#end.promise
    this.#surroundings = surroundings
    this.#url = pageUrl(address)
  }

  /** Loads the page in a window of the engine. */
  show(tab: Tab): void {
    const { bridge, page } = this.#surroundings.scripts()
    this.tab = tab
    this.ready = Promise.allSettled([
      tab.send('Page.enable'),
      tab.send('Runtime.enable'),
      tab.send('Inspector.enable'),
      tab.send('Log.enable'),
      tab.send('Runtime.addBinding', { name: 'toBackground', executionContextName: WORLD_NAME }),
      tab.send('Page.addScriptToEvaluateOnNewDocument', { source: bridge, worldName: WORLD_NAME }),
      tab.send('Page.addScriptToEvaluateOnNewDocument', { source: page }),
      tab.send('Runtime.runIfWaitingForDebugger'),
    ])
    // Sent at once, since its document is held back until all this is ready. Waiting here would take 150 ms.
    tab.send('Page.navigate', { url: this.#url }).catch(ignoreGone)
    this.#nextTab.resolve(tab)
  }

  /** The engine's window is lost, and another will come. */
  lose(): void {
    this.tab = null
    this.world = null
    this.#nextTab = later()
  }

  /** The window is no more. `reason` says why it never was. */
  end(reason?: string): void {
    this.#nextTab.reject(new Error(reason ?? 'The window is gone.'))
    if (reason) this.#nextLoad.reject(new Error(reason))
    else this.#nextLoad.resolve()
    this.#end.resolve()
  }

  async focus(): Promise<void> {
    const tab = await this.#nextTab.promise.catch(ignoreGone)
    await tab?.activate().catch(ignoreGone)
    if (tab?.isOpen) this.#surroundings.focusChanged(this, true) // off screen the page doesn't tell
  }

  async setHash(hash: string): Promise<void> {
    await this.loaded.then(() => this.world?.call('setHash', hash)).catch(ignoreGone)
  }

  push(channel: string, payload: unknown): void {
    this.world?.call('deliver', `push ${channel}`, encode(payload)).catch(ignoreGone)
  }

  refuseClose(refusal: () => boolean): () => void {
    this.#refusals.add(refusal)
    this.#askBeforeClosing()
    return () => {
      this.#refusals.delete(refusal)
      this.#askBeforeClosing()
    }
  }

  async close(): Promise<void> {
    const tab = await this.#nextTab.promise.catch(ignoreGone)
    await tab
      ?.send('Page.close')
      .catch(() => tab.destroy()) // a crashed page can't be asked
      .catch(ignoreGone)
  }

  async reload(ignoreCache = false): Promise<void> {
    const loaded = this.#nextLoad.promise
    await this.world?.callForUser('askBeforeClosing', false).catch(ignoreGone) // this is no closing
    await this.tab?.send('Page.reload', { ignoreCache }).catch(ignoreGone)
    await loaded
  }

  /** What the engine tells of this window. */
  on(event: EngineEvent, tab: Tab): void {
    const { method, params } = event
    if (method === 'Runtime.executionContextCreated') this.#meetContext(params.context, tab)
    else if (method === 'Runtime.executionContextsCleared') this.world = null
    else if (method === 'Runtime.bindingCalled') this.#hear(params, tab)
    else if (method === 'Page.loadEventFired') this.#noteLoad()
    else if (method === 'Page.navigatedWithinDocument') this.#url = params.url
    else if (method === 'Page.javascriptDialogOpening') this.#answerDialog(params, tab)
    else if (method === 'Inspector.targetCrashed') this.#recover(tab)
    else this.page.hear(event)
  }

  #meetContext(context: Protocol.Runtime.ExecutionContextDescription, tab: Tab): void {
    const isOfPage = context.auxData?.frameId === tab.targetId // and not of a frame in it
    if (context.name !== WORLD_NAME || context.origin !== ORIGIN || !isOfPage) return
    this.world = new PageWorld(tab, context)
    if (this.#refusals.size > 0) this.#askBeforeClosing()
  }

  #askBeforeClosing(): void {
    this.world?.callForUser('askBeforeClosing', this.#refusals.size > 0).catch(ignoreGone)
  }

  /** The first page of a window is empty, and has no world of ours. */
  #noteLoad(): void {
    if (!this.world) return
    this.#nextLoad.resolve()
    this.#nextLoad = later()
  }

  #hear({ executionContextId, payload }: Protocol.Runtime.BindingCalledEvent, tab: Tab): void {
    const world = this.world
    if (!world || executionContextId !== world.contextId) return
    const end = payload.indexOf('\n')
    const message: FromWindow = JSON.parse(payload.slice(0, end))
    if (message.kind === 'call')
      answerCall(world, payload.slice(end + 1), message.files, (call) =>
        this.#surroundings.answer({ window: this, ...call }),
      )
    else if (message.kind === 'focus') this.#surroundings.focusChanged(this, message.hasFocus)
    else if (message.kind === 'resized') keepLeastSize(tab, this.kind.leastSize).catch(ignoreGone)
    else if (message.kind === 'close') this.close()
    else if (message.kind === 'link') this.#surroundings.openLink(message.url)
    else if (message.kind === 'menu') this.#surroundings.chooseMenuItem(message.item, this)
    else tab.edit(message.command).catch(ignoreGone)
  }

  #answerDialog({ type, hasBrowserHandler }: Protocol.Page.JavascriptDialogOpeningEvent, tab: Tab): void {
    const accept = type === 'beforeunload' && ![...this.#refusals].some((refuses) => refuses())
    // Off screen nobody could answer the others, and the page would stand still.
    if (type === 'beforeunload' || !hasBrowserHandler)
      tab.send('Page.handleJavaScriptDialog', { accept }).catch(ignoreGone)
  }

  #recover(tab: Tab): void {
    const again = Date.now() - this.#crashedAt < CRASH_PAUSE_MS
    this.#crashedAt = Date.now()
    this.world = null
    tab.crash()
    if (!again) tab.send('Page.reload').catch(ignoreGone)
  }
}

function pageUrl({ query = {}, hash = '' }: PageAddress): string {
  const url = new URL(PAGE, ORIGIN)
  url.search = new URLSearchParams(query).toString()
  url.hash = hash
  return url.href
}

/** To be settled from outside. Nobody has to wait for it. */
function later<Value>(): PromiseWithResolvers<Value> {
  const resolvers = Promise.withResolvers<Value>()
  resolvers.promise.catch(() => {})
  return resolvers
}

/** A window can close at any moment. Whatever was still meant for it has then lost its purpose. */
function ignoreGone(): null {
  return null
}
