import type { Protocol } from 'devtools-protocol'
import type { WindowKind } from '../desktop.ts'
import type { Ending, Engine, EngineEvent } from './engine.ts'
import { prepareProfile } from './profile-folder.ts'
import { startAddress } from './start-address.ts'
import { type EngineSetup, openAnother, openAsUser, shutPagesIn, startEngine } from './start-engine.ts'
import { Tab } from './tab.ts'

/** A second fault so soon after the first is not cured by one more start. */
const FAULT_PAUSE_MS = 10_000
/** A browser that an administrator has forbidden to be driven from outside starts, but never says a word. */
const SILENCE_MS = 30_000

export interface TabListener {
  on(event: EngineEvent, tab: Tab): void
  onRequest(request: Protocol.Fetch.RequestPausedEvent, engine: Engine): void
  /** The window was closed. */
  onClosed(tab: Tab): void
  /** The engine broke down, and all its windows with it. */
  onLost(tab: Tab): void
}

/** A window of the engine that was asked for and has not come yet. */
interface Coming {
  readonly kind: WindowKind
  readonly tab: PromiseWithResolvers<Tab>
}

/** Starts the engine with the first window, ends it with the last, and starts it anew after a fault. */
export class EngineHost {
  readonly #setup: () => EngineSetup
  readonly #listener: TabListener
  readonly #tabs = new Map<string, Tab>()
  #coming: Coming[] = []
  #engine: Promise<Engine> | null = null
  #isEnding = false
  #faultAt = Number.NEGATIVE_INFINITY
  /** The engine that runs has shown a window. */
  #hasShown = false
  #silence: NodeJS.Timeout | undefined

  constructor(setup: () => EngineSetup, listener: TabListener) {
    this.#setup = setup
    this.#listener = listener
  }

  open(kind: WindowKind): Promise<Tab> {
    const tab = Promise.withResolvers<Tab>()
    this.#coming.push({ kind, tab })
    this.#bring(kind)
    return tab.promise
  }

  /** For the end of the application. There are no windows left, but perhaps one that was never filled. */
  async end(): Promise<void> {
    const engine = await this.#engine?.catch(() => null)
    if (!engine) return
    this.#isEnding = true
    engine.send('Browser.close').catch(() => {})
    await engine.ended
  }

  async #bring(kind: WindowKind): Promise<void> {
    if (this.#isEnding) return // it comes with the next engine
    if (this.#engine) {
      const engine = await this.#engine.catch(() => null)
      if (engine && !engine.hasEnded) openAnother(engine, this.#setup(), kind)
      return
    }
    this.#engine = this.#start(kind)
    this.#engine.catch((error: Error) => this.#refuse(error.message))
  }

  async #start(kind: WindowKind): Promise<Engine> {
    const setup = this.#setup()
    if (setup.offScreen)
      console.warn('[windows] this machine has no display: the windows are drawn off screen, where nobody sees them.')
    await prepareProfile(setup.profile, setup.kinds)
    const engine = startEngine(setup, kind, (event, from) => this.#on(event, from))
    engine.ended.then((ending) => this.#onEnded(ending))
    this.#hasShown = false
    this.#silence = setTimeout(() => {
      this.#faultAt = Date.now() // another start would not change it
      engine.kill()
    }, SILENCE_MS)
    await shutPagesIn(engine).catch(() => {}) // its end is told above
    return engine
  }

  #on(event: EngineEvent, engine: Engine): void {
    const { method, params, sessionId = '' } = event
    if (method === 'Fetch.requestPaused') this.#listener.onRequest(params, engine)
    else if (method === 'Target.attachedToTarget') this.#onAttached(params, engine)
    else if (method === 'Target.detachedFromTarget') this.#onDetached(params.sessionId, engine)
    else {
      const tab = this.#tabs.get(sessionId)
      if (tab) this.#listener.on(event, tab)
    }
  }

  #onAttached({ targetInfo, sessionId }: Protocol.Target.AttachedToTargetEvent, engine: Engine): void {
    clearTimeout(this.#silence)
    this.#hasShown = true
    const index = this.#coming.findIndex(({ kind }) => startAddress(kind) === decodeURI(targetInfo.url))
    const [coming] = index < 0 ? [] : this.#coming.splice(index, 1)
    const tab = new Tab(engine, targetInfo.targetId, sessionId)
    if (!coming) {
      tab.destroy().catch(() => {}) // nobody asked for it
      // Where the engine is also the default browser, macOS hands it the links that the user follows elsewhere.
      if (process.platform === 'darwin') openAsUser(this.#setup(), targetInfo.url)
      return
    }
    this.#tabs.set(sessionId, tab)
    coming.tab.resolve(tab)
  }

  #onDetached(sessionId: string, engine: Engine): void {
    const tab = this.#tabs.get(sessionId)
    if (!tab) return
    this.#tabs.delete(sessionId)
    tab.end()
    this.#listener.onClosed(tab)
    if (this.#tabs.size > 0 || this.#coming.length > 0) return
    this.#isEnding = true // 300 ms at the next window are not worth 300 MB until then
    engine.send('Browser.close').catch(() => {})
  }

  #onEnded({ inOrder, lastWords }: Ending): void {
    clearTimeout(this.#silence)
    const tabs = [...this.#tabs.values()]
    const waiting = [...this.#coming]
    const isFault = !this.#isEnding && !(inOrder && this.#hasShown)
    const isHopeless = isFault && Date.now() - this.#faultAt < FAULT_PAUSE_MS
    if (isFault) this.#faultAt = Date.now()
    this.#tabs.clear()
    this.#engine = null
    this.#isEnding = false
    if (isHopeless) this.#refuse(`The browser that draws the windows has ended. ${lastWords}`)
    else for (const { kind } of waiting) this.#bring(kind)
    for (const tab of tabs) {
      tab.end()
      if (isFault && !isHopeless) this.#listener.onLost(tab)
      else this.#listener.onClosed(tab)
    }
  }

  #refuse(reason: string): void {
    const waiting = this.#coming
    this.#coming = []
    this.#engine = null
    for (const { tab } of waiting) tab.reject(new Error(reason))
  }
}
