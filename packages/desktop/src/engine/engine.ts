import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

type Commands = ProtocolMapping.Commands
export type EngineEvent = {
  [Method in keyof ProtocolMapping.Events]: {
    method: Method
    params: ProtocolMapping.Events[Method][0]
    sessionId?: string
  }
}[keyof ProtocolMapping.Events]

const GONE = 'The window is gone.'

export type EventListener = (event: EngineEvent, engine: Engine) => void

interface Answer {
  id: number
  result?: unknown
  error?: { message: string }
}

interface Waiting {
  sessionId: string | undefined
  resolve(result: unknown): void
  reject(error: Error): void
}

export interface Ending {
  /** It ended because it was done, not by a fault. */
  readonly inOrder: boolean
  /** The last that it wrote about itself. */
  readonly lastWords: string
}

/** A running browser, spoken to over two inherited file descriptors that no other process can reach. */
export class Engine {
  readonly ended: Promise<Ending>
  hasEnded = false
  readonly #process: ChildProcess
  readonly #waiting = new Map<number, Waiting>()
  #lastId = 0
  #lastWords = ''

  constructor(program: string, flags: readonly string[], env: NodeJS.ProcessEnv, onEvent: EventListener) {
    this.#process = spawn(program, [...flags, '--remote-debugging-pipe'], {
      detached: true, // Ctrl+C in a terminal is for the background process alone
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      env,
    })
    this.ended = new Promise((resolve) => {
      this.#process.on('error', (error) => resolve({ inOrder: false, lastWords: error.message }))
      this.#process.on('exit', (code) => resolve({ inOrder: code === 0, lastWords: this.#lastWords }))
    })
    const kill = () => this.kill()
    process.on('exit', kill) // else its windows would stay for another second
    this.ended.then(() => {
      process.off('exit', kill)
      this.hasEnded = true
      this.giveUp()
    })
    this.#process.stderr?.on('data', (data: Buffer) => {
      const lines = data.toString().trim().split('\n')
      const words = lines.filter((line) => !line.includes('crashpad')) // its crash reporter, which never says why
      if (words.length > 0) this.#lastWords = words.join('\n')
    })
    this.#toEngine.on('error', () => {}) // its end is told by 'exit'
    readMessages(this.#process.stdio[4] as Readable, (message) => {
      if ('method' in message) onEvent(message, this)
      else this.#settle(message)
    })
  }

  send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]['paramsType'][0],
    sessionId?: string,
  ): Promise<Commands[Method]['returnType']> {
    if (this.hasEnded) return Promise.reject(new Error(GONE))
    const id = ++this.#lastId
    this.#toEngine.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
    return new Promise((resolve, reject) => this.#waiting.set(id, { sessionId, resolve, reject }))
  }

  /** A crashed or closed page answers nothing any more, so whoever waits for it must be told. */
  giveUp(sessionId?: string): void {
    for (const [id, waiting] of this.#waiting) {
      if (sessionId !== undefined && waiting.sessionId !== sessionId) continue
      this.#waiting.delete(id)
      waiting.reject(new Error(GONE))
    }
  }

  /** At once, without its saving anything. */
  kill(): void {
    this.#process.kill('SIGKILL')
  }

  get #toEngine(): Writable {
    return this.#process.stdio[3] as Writable
  }

  #settle({ id, result, error }: Answer): void {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result)
  }
}

/** Messages are JSON, each ended by a zero byte. */
function readMessages(stream: Readable, onMessage: (message: EngineEvent | Answer) => void): void {
  let parts: Buffer[] = []
  stream.on('data', (data: Buffer) => {
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0)) {
      const text = Buffer.concat([...parts, data.subarray(0, end)]).toString()
      parts = []
      data = data.subarray(end + 1)
      onMessage(JSON.parse(text))
    }
    parts.push(data)
  })
}
