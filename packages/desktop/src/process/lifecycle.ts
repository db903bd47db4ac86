import { spawn } from 'node:child_process'
import { setTimeout } from 'node:timers/promises'
import type { Lifecycle } from '../desktop.ts'
import { showErrorBox } from './error-box.ts'
import { takeInstanceLock } from './instance-lock.ts'
import { ownCommand } from './own-command.ts'

/** Set for a process that was started by its ending predecessor, and taken away before other programs inherit it. */
const RESTART_MARK = 'TOLVANE_RELAUNCHED'
const isRestart = process.env[RESTART_MARK] === '1'
delete process.env[RESTART_MARK]

/** A page that hangs can't keep the application from ending. */
const CLOSING_MS = 5000

/** The life of this process, from its first launch to its end. */
export class ProcessLifecycle implements Lifecycle {
  readonly #dataFolder: () => string
  readonly #closeWindows: () => Promise<void>
  readonly #questions: (() => boolean)[] = []
  readonly #lastSteps: (() => void | Promise<void>)[] = []
  #instanceLock: object | null = null
  #isQuitting = false
  #startsAgain = false

  constructor(dataFolder: () => string, closeWindows: () => Promise<void>) {
    this.#dataFolder = dataFolder
    this.#closeWindows = closeWindows
    // The last of them comes when the terminal is closed.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => this.quit())
    process.on('exit', () => this.#startsAgain && startAgain())
  }

  async takeInstanceLock(onSecondLaunch: () => void): Promise<boolean> {
    this.#instanceLock = await takeInstanceLock(this.#dataFolder(), isRestart, onSecondLaunch)
    return this.#instanceLock !== null
  }

  onQuitRequested(listener: () => boolean): void {
    this.#questions.push(listener)
  }

  onQuit(listener: () => void | Promise<void>): void {
    this.#lastSteps.push(listener)
  }

  quit(): void {
    if (this.#isQuitting || this.#questions.some((agrees) => !agrees())) return
    this.#isQuitting = true
    this.#end()
  }

  exit(code: number): void {
    process.exit(code)
  }

  relaunch(): void {
    this.#startsAgain = true
  }

  errorBox(title: string, text: string): void {
    showErrorBox(title, text)
  }

  async #end(): Promise<void> {
    const closeWindows = () => Promise.race([this.#closeWindows(), setTimeout(CLOSING_MS)])
    for (const step of [closeWindows, ...this.#lastSteps]) {
      try {
        await step()
      } catch (error) {
        console.error('[quit] one step failed, the others follow:', error)
      }
    }
    process.exit()
  }
}

/** With its arguments, but never hidden: whoever asks for a restart is looking at a window. */
function startAgain(): void {
  const [program = '', ...args] = ownCommand()
  const given = process.argv.slice(2).filter((argument) => argument !== '--hidden')
  const env = { ...process.env, [RESTART_MARK]: '1' }
  spawn(program, [...args, ...given], { detached: true, stdio: 'ignore', env })
}
