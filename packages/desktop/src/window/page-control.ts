import type { Protocol } from 'devtools-protocol'
import type { ConsoleLine, PageControl } from '../desktop.ts'
import type { EngineEvent } from '../engine/engine.ts'
import type { Tab } from '../engine/tab.ts'
import { keyNamed } from './page-keys.ts'

/** Written at every load. It is about frames, and the sandbox is there to keep the page from opening windows. */
const SANDBOX_WARNING = 'An iframe which has both allow-scripts and allow-same-origin'

const MODIFIERS: Readonly<Record<string, number>> = { alt: 1, control: 2, meta: 4, shift: 8 }

export class EnginePage implements PageControl {
  readonly #tab: () => Promise<Tab>
  readonly #listeners: ((line: ConsoleLine) => void)[] = []
  readonly reload: () => Promise<void>

  constructor(tab: () => Promise<Tab>, reload: () => Promise<void>) {
    this.#tab = tab
    this.reload = reload
  }

  async evaluate(expression: string): Promise<unknown> {
    const tab = await this.#tab()
    const how = { returnByValue: true, awaitPromise: true }
    const { result, exceptionDetails } = await tab.send('Runtime.evaluate', { expression, ...how })
    if (exceptionDetails) throw new Error(thrownText(exceptionDetails))
    return result.value
  }

  async capture(): Promise<Buffer> {
    const tab = await this.#tab()
    const { data } = await tab.send('Page.captureScreenshot', { format: 'png' })
    return Buffer.from(data, 'base64')
  }

  async pressKey(name: string, modifiers: readonly string[] = []): Promise<void> {
    const tab = await this.#tab()
    const { text, ...key } = keyNamed(name)
    const isChord = modifiers.some((modifier) => modifier !== 'shift')
    const press = {
      ...key,
      modifiers: modifiers.reduce((sum, modifier) => sum + (MODIFIERS[modifier] ?? 0), 0),
      nativeVirtualKeyCode: key.windowsVirtualKeyCode, // only with it the browser gets what the page leaves, as from a person
    }
    if (text && !isChord) await tab.send('Input.dispatchKeyEvent', { type: 'keyDown', text, ...press })
    else await tab.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...press })
    await tab.send('Input.dispatchKeyEvent', { type: 'keyUp', ...press })
  }

  async typeText(text: string): Promise<void> {
    for (const character of text) await this.pressKey(character === '\n' ? 'Enter' : character)
  }

  async moveMouse(x: number, y: number): Promise<void> {
    const tab = await this.#tab()
    await tab.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x, y })
  }

  async clickMouse(x: number, y: number, button: 'left' | 'right' = 'left'): Promise<void> {
    const tab = await this.#tab()
    await tab.send('Input.dispatchMouseEvent', { type: 'mousePressed', x, y, button, clickCount: 1 })
    await tab.send('Input.dispatchMouseEvent', { type: 'mouseReleased', x, y, button, clickCount: 1 })
  }

  onConsole(listener: (line: ConsoleLine) => void): void {
    this.#listeners.push(listener)
  }

  /** Gives the page's listeners what an event says of its console, if it is one of those. */
  hear(event: EngineEvent): void {
    const line = consoleLine(event)
    if (!line) return
    for (const listener of this.#listeners) listener(line)
    this.#forgetLogged().catch(() => {}) // the window is gone, and all of it with it
  }

  /** Until then the engine keeps each element that a line is about, and with it the whole view that it stood in. */
  async #forgetLogged(): Promise<void> {
    const tab = await this.#tab()
    await tab.send('Runtime.releaseObjectGroup', { objectGroup: 'console' })
  }
}

/** What the page writes, what it throws unhandled, and what the engine has to say of it. */
function consoleLine({ method, params }: EngineEvent): ConsoleLine | null {
  if (method === 'Runtime.consoleAPICalled') {
    const frame = params.stackTrace?.callFrames[0]
    const text = params.args.map(spoken).join(' ')
    return { level: levelOf(params.type), text, ...(frame && { source: frame.url, line: frame.lineNumber + 1 }) }
  }
  if (method === 'Runtime.exceptionThrown') {
    const { url, lineNumber } = params.exceptionDetails
    const text = thrownText(params.exceptionDetails)
    return { level: 'error', text, ...(url && { source: url, line: lineNumber + 1 }) }
  }
  if (method !== 'Log.entryAdded') return null
  const { level, text, url, lineNumber } = params.entry
  if (text.startsWith(SANDBOX_WARNING)) return null
  return {
    level: levelOf(level),
    text,
    ...(url && { source: url }),
    ...(lineNumber !== undefined && { line: lineNumber + 1 }),
  }
}

function levelOf(type: string): ConsoleLine['level'] {
  if (type === 'error' || type === 'assert') return 'error'
  if (type === 'warning') return 'warning'
  return type === 'debug' || type === 'verbose' ? 'debug' : 'info'
}

function spoken({ value, description, type }: Protocol.Runtime.RemoteObject): string {
  return value === undefined ? (description ?? type) : typeof value === 'string' ? value : JSON.stringify(value)
}

function thrownText({ exception, text }: Protocol.Runtime.ExceptionDetails): string {
  return exception?.description ?? (exception?.value === undefined ? text : `${text} ${exception.value}`)
}
