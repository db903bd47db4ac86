import { spawn } from 'node:child_process'
import { setTimeout } from 'node:timers/promises'
import type { Lifecycle, SecondLaunch } from '../desktop.ts'
import { afterInstaller } from './after-installer.ts'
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
  #installer: string | null = null

  constructor(dataFolder: () => string, closeWindows: () => Promise<void>) {
    this.#dataFolder = dataFolder
    this.#closeWindows = closeWindows
    // The last of them comes when the terminal is closed.
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => this.quit())
    process.on('exit', () => this.#startsAgain && startAgain(this.#installer))
  }

  async takeInstanceLock({ isOutdated, comeForward }: SecondLaunch): Promise<boolean> {
    this.#instanceLock = await takeInstanceLock(this.#dataFolder(), isRestart, () => {
      const makesRoom = this.#isQuitting || (isOutdated() && this.quit())
      if (!makesRoom) comeForward()
      return makesRoom
    })
    return this.#instanceLock !== null
  }

  onQuitRequested(listener: () => boolean): void {
    this.#questions.push(listener)
  }

  onQuit(listener: () => void | Promise<void>): void {
    this.#lastSteps.push(listener)
  }

  /** False when a listener refuses. */
  quit(): boolean {
    if (this.#isQuitting) return true
    if (this.#questions.some((agrees) => !agrees())) return false
    this.#isQuitting = true
    this.#end()
    return true
  }

  exit(code: number): void {
    process.exit(code)
  }

  relaunch(): void {
    this.#startsAgain = true
  }

  /** Quits, and starts the application again when the installer is done. False when a listener refuses. */
  install(installer: string): boolean {
    if (!this.quit()) return false
    this.#installer = installer
    this.relaunch()
    return true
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
function startAgain(installer: string | null): void {
  const given = process.argv.slice(2).filter((argument) => argument !== '--hidden')
  const own = [...ownCommand(), ...given]
  const [program = '', ...args] = installer === null ? own : afterInstaller(installer, own)
  const env = { ...process.env, [RESTART_MARK]: '1' }
  // Only the installer's command brings its own quotes.
  spawn(program, args, { detached: true, stdio: 'ignore', env, windowsVerbatimArguments: installer !== null })
}
