import { spawn } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { type ParseArgsConfig, parseArgs } from 'node:util'
import { ANSWER_FORMS } from './answer-forms.ts'
import { madeUpAnswer, type Schema } from './made-up-answer.ts'
import { type AgentCall, ScriptedAgent } from './scripted-agent.ts'

/*
 * What the two commands share: their arguments and their output are the real ones', but there is no model. They do as the
 * published ones were seen to do. `npm run check:models` runs those.
 */

const [folder, ...args] = process.argv.slice(2)
export const agent = new ScriptedAgent(folder)
export const state = agent.state
/** This start of the command. */
export const call: AgentCall = {
  args,
  cwd: process.cwd(),
  env: process.env as Record<string, string>,
  pids: [process.pid],
}

/** The agent's own instructions to the model, which come from the cache. */
export const OWN_TOKENS = 11_000

/** Plays the next turn of the test's script, and makes up an answer when there is none. */
export async function answerTo(
  asked: Pick<AgentCall, 'schema' | 'reach'> & { readonly prompt: string },
  failed: (cause: string, status?: number) => never,
): Promise<string> {
  const { prompt, schema } = asked
  const turn = agent.takeTurn()
  const pids = turn && 'hangs' in turn ? [process.pid, deafProcess()] : call.pids
  agent.record({ ...call, ...asked, pids })
  await sleep(state.takesMs.answer)
  if (!turn) return schema ? textOf(madeUp(prompt, schema)) : 'A made-up answer.'
  if ('says' in turn) return textOf(turn.says)
  if ('hangs' in turn) return goOnForEver()
  if ('fails' in turn) return failed(turn.fails, turn.status)
  process.stderr.write(turn.stderr ?? '')
  process.exit(turn.exits)
}

function madeUp(prompt: string, schema: Schema): unknown {
  const answer = madeUpAnswer(schema, prompt, state.knowledge)
  return state.answersAs ? ANSWER_FORMS[state.answersAs](answer, schema) : answer
}

function textOf(answer: unknown): string {
  return typeof answer === 'string' ? answer : JSON.stringify(answer)
}

function deafProcess(): number {
  const waiting = "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)"
  return spawn(process.execPath, ['-e', waiting], { stdio: 'inherit' }).pid ?? 0
}

/** Writes into its folder meanwhile, which makes the folder hard to remove. */
function goOnForEver(): Promise<never> {
  process.on('SIGTERM', () => {})
  setInterval(() => {
    try {
      writeFileSync(`${call.cwd}/${Date.now()}.log`, 'still thinking')
    } catch {
      // The folder has gone.
    }
  }, 1)
  return new Promise(() => {})
}

/** The arguments, if they are all known. Otherwise the command ends with this exit code. */
export function known<const Options extends NonNullable<ParseArgsConfig['options']>>(
  exitCode: number,
  given: readonly string[],
  options: Options,
) {
  try {
    return parseArgs({ args: given, allowPositionals: true, options })
  } catch (error) {
    fail(exitCode, `error: ${(error as Error).message}`)
  }
}

export function tokens(prompt: string, answer: string) {
  return { input_tokens: Math.ceil(prompt.length / 4), output_tokens: Math.ceil(answer.length / 4) }
}

export function event(content: object): void {
  console.log(JSON.stringify(content))
}

export function fail(code: number, message: string): never {
  console.error(message)
  process.exit(code)
}
