import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { AnswerForm } from './answer-forms.ts'
import type { Knowledge, Schema } from './made-up-answer.ts'

/** What a model does with one completion, instead of making up an answer. */
export type Turn =
  /** Text as it stands, anything else as JSON. Empty text is a run that ends well without an answer. */
  | { readonly says: unknown }
  /** The service turned the call down, for this cause. `status` is its own, where it has one. */
  | { readonly fails: string; readonly status?: number }
  /** The command itself broke down. */
  | { readonly exits: number; readonly stderr?: string }
  /** Together with a process of its own, and deaf to every request to end. */
  | { readonly hangs: true }

export interface AgentState {
  readonly version: string
  /** Expired: it says that somebody is signed in, and the service turns every call down. */
  readonly signedIn: boolean | 'expired'
  /** What comes of the next sign-in. */
  readonly signIn: 'succeeds' | 'fails'
  readonly takesMs: { readonly signIn: number; readonly status: number; readonly answer: number }
  readonly knowledge: readonly Knowledge[]
  /** How its answers come out. Absent: in perfect form. */
  readonly answersAs?: AnswerForm
  /** The sign-in that is waiting for the browser. A later one takes its place. */
  readonly waitingSignIn?: string
}

/** One start of the command, whatever for. */
export interface AgentCall {
  readonly args: readonly string[]
  readonly cwd: string
  readonly env: Readonly<Record<string, string>>
  /** Its own, and those of the processes that it started. */
  readonly pids: readonly number[]
  /** As the model got it. */
  readonly prompt?: string
  readonly schema?: Schema
  /** What else the model had at hand, and a mail could have talked it into using. */
  readonly reach?: readonly string[]
  /** Why it was turned away before it reached the model. */
  readonly refusal?: string
}

/**
 * A command-line agent as a test scripts it, and as the command itself reads what to do. They meet in files because
 * the application passes none of its own variables on to the commands that it runs.
 */
export class ScriptedAgent {
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
  }

  static create(folder: string, version: string): ScriptedAgent {
    for (const name of ['turns', 'calls']) mkdirSync(path.join(folder, name), { recursive: true })
    const agent = new ScriptedAgent(folder)
    const takesMs = { signIn: 0, status: 0, answer: 0 }
    agent.#write('state', { version, signedIn: true, signIn: 'succeeds', takesMs, knowledge: [] } satisfies AgentState)
    return agent
  }

  get state(): AgentState {
    return this.#read('state')
  }

  change(changes: Partial<AgentState>): void {
    this.#write('state', { ...this.state, ...changes })
  }

  /** From now on it answers these fields so about any mail that holds the text. */
  know(about: string, answers: Knowledge['answers']): void {
    this.change({ knowledge: [...this.state.knowledge, { about, answers }] })
  }

  /** For the next completions, one each. */
  next(...turns: Turn[]): void {
    for (const turn of turns) this.#write(path.join('turns', this.#newName()), turn)
  }

  /** Takes the oldest turn. Calls that run at the same time get one each. */
  takeTurn(): Turn | null {
    for (const name of this.#names('turns')) {
      const taken = `taken-by-${process.pid}`
      try {
        renameSync(this.#file(path.join('turns', name)), this.#file(taken))
      } catch {
        continue // Another call was faster.
      }
      const turn: Turn = this.#read(taken)
      rmSync(this.#file(taken))
      return turn
    }
    return null
  }

  calls(): AgentCall[] {
    return this.#names('calls').map((name) => this.#read(path.join('calls', name)))
  }

  /** The calls that were completions. */
  completions(): AgentCall[] {
    return this.calls().filter((call) => call.prompt !== undefined)
  }

  record(call: AgentCall): void {
    this.#write(path.join('calls', this.#newName()), call)
  }

  /** Names sort in the order in which they were given. */
  #newName(): string {
    return `${Date.now()}-${String(written++).padStart(6, '0')}-${process.pid}`
  }

  #names(folder: string): string[] {
    const names = readdirSync(path.join(this.#folder, folder))
    return names
      .filter((name) => name.endsWith('.json'))
      .map((name) => name.slice(0, -'.json'.length))
      .sort()
  }

  #file(name: string): string {
    return path.join(this.#folder, `${name}.json`)
  }

  #read<Content>(name: string): Content {
    return JSON.parse(readFileSync(this.#file(name), 'utf8'))
  }

  /** Whole or not at all, because the other side may read at any moment. */
  #write(name: string, content: unknown): void {
    const draft = `${this.#file(name)}.${process.pid}`
    writeFileSync(draft, JSON.stringify(content))
    renameSync(draft, this.#file(name))
  }
}

let written = 0
