import { type ChildProcess, fork } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { inject } from 'vitest'
import type { AppSetup, FromApp, PageQuestion } from './app-program.ts'
import { engineProcess, processEnded } from './engine-process.ts'
import type { FakeGmail } from './gmail/fake-gmail.ts'
import type { FakeGraph } from './graph/fake-graph.ts'
import { freePort } from './loopback-ports.ts'

/**
 * One user's machine, on which the application runs in a process of its own: it can be killed, and started twice. Its
 * windows are real and drawn off screen, its mailbox is the fake's.
 */
export class AppMachine {
  readonly #service: FakeGraph | FakeGmail
  readonly #folder = mkdtempSync(path.join(tmpdir(), 'tolvane-machine-'))
  readonly #key = randomBytes(32).toString('hex')
  readonly #launched: AppProcess[] = []

  constructor(service: FakeGraph | FakeGmail) {
    this.#service = service
  }

  /** `speed` is how many times faster the application's clock runs, `file` what the user chooses in every dialog for one. */
  async launch({ speed = 1, file = null }: { speed?: number; file?: string | null } = {}): Promise<AppProcess> {
    const setup: AppSetup = { built: inject('built'), port: this.#service.port, key: this.#key, speed, file }
    const port = String(await freePort())
    const child = fork(path.join(import.meta.dirname, 'app-program.ts'), {
      cwd: this.#folder, // a build from the sources keeps its settings where it is started
      env: {
        PATH: process.env.PATH,
        HOME: this.#folder,
        TOLVANE_TEST_USER_DATA: path.join(this.#folder, 'profile'),
        TOLVANE_TEST_SETUP: JSON.stringify(setup),
        TOLVANE_MS_REDIRECT_PORT: port,
        TOLVANE_GOOGLE_REDIRECT_PORT: port,
      },
      silent: true,
    })
    const app = new AppProcess(child, (url) => this.#service.openBrowser(url))
    this.#launched.push(app)
    return app
  }

  /** The process that draws the windows, or null. */
  engine(): number | null {
    return engineProcess(path.join(this.#folder, 'profile/session'))
  }

  /** Ends what still runs on it, as after a test that failed. */
  async remove(): Promise<void> {
    for (const app of this.#launched) await app.kill()
    const engine = this.engine()
    if (engine) await processEnded(engine)
    rmSync(this.#folder, { recursive: true, maxRetries: 5, retryDelay: 100 })
  }
}

export class AppProcess {
  /** What it has written to the console. */
  output = ''
  /** The longest time, up to the last answer, in which nobody else had a turn in the background process. */
  longestTurnMs = 0
  /** Its exit code and signal. */
  readonly ended: Promise<unknown>
  readonly #child: ChildProcess
  readonly #questions: PromiseWithResolvers<unknown>[] = []

  constructor(child: ChildProcess, openBrowser: (url: string) => Promise<void>) {
    this.#child = child
    this.ended = once(child, 'exit')
    for (const stream of [child.stdout, child.stderr]) stream?.on('data', (text) => (this.output += text))
    this.ended.then(() => {
      for (const question of this.#questions) question.reject(new Error(`The application has ended:\n${this.output}`))
    })
    child.on('message', (message: FromApp) => {
      if (message.kind === 'browse') return void openBrowser(message.url)
      this.longestTurnMs = message.longestTurnMs
      if (message.error !== undefined) this.#questions[message.id]?.reject(new Error(message.error))
      else this.#questions[message.id]?.resolve(message.value)
    })
  }

  /** Runs an expression in the page of the first window, such as "tolvane.mailboxCount()". */
  ask(expression: string): Promise<unknown> {
    const answer = Promise.withResolvers<unknown>()
    const question: PageQuestion = { id: this.#questions.push(answer) - 1, expression }
    this.#child.send(question)
    return answer.promise
  }

  /** As the system ends a process at the end of a session. */
  quit(): Promise<unknown> {
    this.#child.kill()
    return this.ended
  }

  kill(): Promise<unknown> {
    this.#child.kill('SIGKILL')
    return this.ended
  }
}
