/*
 * Plays a command-line agent: the first argument names the command, the second the folder that
 * ScriptedAgent works from, and the rest are what the caller passed. The branches at the top
 * choose one handler. A prompt comes in on standard input, answerTo finds the reply in the script
 * or makes one up, and the result leaves as JSON lines on standard output. Failures end the
 * process with an exit code.
 */
import { spawn } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { parseArgs } from 'node:util'
import { madeUpAnswer, type Schema, schemaFault } from './made-up-answer.ts'
import { type AgentCall, ScriptedAgent } from './scripted-agent.ts'

/** The program behind the commands `codex` and `claude`: their arguments and their output, but no model. */
const [command, folder, ...args] = process.argv.slice(2)
const agent = new ScriptedAgent(folder)
const state = agent.state
/**
 * Shared by the handlers, which copy it and add the prompt, the schema or a refusal before they
 * record it.
 */
const call: AgentCall = { args, cwd: process.cwd(), env: process.env as Record<string, string>, pids: [process.pid] }

// Comes before the choice of command, so both answer it, signed in or not, and no scripted turn is
// used up.
if (args[0] === '--version') {
  agent.record(call)
  console.log(state.version)
} else if (command === 'claude') await claude()
else if (args[0] === 'exec') await codexExec()
else if (args.join(' ') === 'login status') await codexLoginStatus()
else if (args.join(' ') === 'login') await codexLogin()
else fail(2, `error: unrecognized subcommand '${args[0]}'`)

async function codexExec(): Promise<void> {
  const { values, positionals } = parseArgs({
    args: args.slice(1),
    allowPositionals: true,
    options: {
      json: { type: 'boolean' },
      ephemeral: { type: 'boolean' },
      sandbox: { type: 'string', short: 's' },
      'skip-git-repo-check': { type: 'boolean' },
      'output-schema': { type: 'string' },
      'output-last-message': { type: 'string', short: 'o' },
    },
  })
  // A single dash means that the prompt is piped in. This check and the next one end the process
  // before anything is recorded.
  if (positionals.join() !== '-') fail(2, 'error: the prompt is expected on standard input')
  if (!values['skip-git-repo-check'])
    fail(1, 'Not inside a trusted directory and --skip-git-repo-check was not specified.')
  // Resolves only when standard input closes, so a caller that leaves it open waits here.
  const prompt = await text(process.stdin)
  const schemaFile = values['output-schema']
  const schema: Schema | undefined = schemaFile && JSON.parse(readFileSync(schemaFile, 'utf8'))

  event({ type: 'thread.started', thread_id: crypto.randomUUID() })
  event({ type: 'turn.started' })
  // A missing sign-in outranks a faulty schema. Without a schema, a signed-in call has no fault.
  const fault = state.signedIn ? schema && schemaFault(schema) : '401 Unauthorized'
  if (fault) {
    // A refused call is recorded but takes no turn, so the scripted turn is still there for the
    // next call.
    agent.record({ ...call, prompt, schema, refusal: fault })
    event({ type: 'turn.failed', error: { message: fault } })
    fail(1, `ERROR: ${fault}`)
  }
  const answer = await answerTo(prompt, schema)
  event({ type: 'item.completed', item: { id: 'item_0', type: 'agent_message', text: answer } })
  event({ type: 'turn.completed', usage: { ...tokens(prompt, answer), cached_input_tokens: 0 } })
  // Written after the last event, so the end of the process, not turn.completed, tells that the
  // file is there.
  if (values['output-last-message']) writeFileSync(values['output-last-message'], answer)
}

async function codexLoginStatus(): Promise<void> {
  agent.record(call)
  await sleep(state.takesMs.status)
  if (!state.signedIn) fail(1, 'Not logged in')
  // The status goes to standard error even on success; standard output stays empty.
  console.error('Logged in using ChatGPT')
}

async function codexLogin(): Promise<void> {
  agent.record(call)
  console.error('Starting local login server. If your browser did not open, navigate to this URL to authenticate.')
  await sleep(state.takesMs.signIn)
  if (state.signIn === 'fails') fail(1, 'Error logging in: ada@example.com has no subscription')
  agent.change({ signedIn: true })
  console.error('Successfully logged in')
}

async function claude(): Promise<void> {
  const { values } = parseArgs({
    args,
    options: {
      print: { type: 'boolean', short: 'p' },
      'output-format': { type: 'string' },
      'permission-mode': { type: 'string' },
      disallowedTools: { type: 'string' },
      'no-session-persistence': { type: 'boolean' },
    },
  })
  if (!values.print || values['output-format'] !== 'json') fail(1, 'Error: only print mode with JSON output is known')
  const prompt = await text(process.stdin)
  if (!state.signedIn) {
    event({ type: 'result', is_error: true, result: 'Not logged in · Please run /login' })
    process.exit(1)
  }
  // Takes what follows the last marker, which has to be JSON right to the end of the prompt.
  // Dropping the first piece matters: without a marker it is the whole prompt, and that would be
  // parsed as a schema.
  const schema = prompt.split('It must validate against this JSON Schema:').slice(1).at(-1)
  const answer = await answerTo(prompt, schema && JSON.parse(schema))
  const usage = { ...tokens(prompt, answer), cache_read_input_tokens: 0, cache_creation_input_tokens: 0 }
  event({ type: 'result', subtype: 'success', is_error: false, result: answer, usage })
}

/** Plays the next turn of the test's script, and makes up an answer when there is none. */
async function answerTo(prompt: string, schema: Schema | undefined): Promise<string> {
  const turn = agent.takeTurn()
  // A turn that hangs also starts a child process. Both pids go into the record, so a test can
  // look for either afterwards.
  const pids = turn && 'hangs' in turn ? [process.pid, deafProcess()] : call.pids
  agent.record({ ...call, pids, prompt, schema })
  // The wait comes after the record, so a call that is killed while it waits has still been noted.
  await sleep(state.takesMs.answer)
  if (!turn) return schema ? JSON.stringify(madeUpAnswer(schema, prompt, state.knowledge)) : 'A made-up answer.'
  // A string goes out as it is, so a script can also play an answer that is not valid JSON.
  if ('says' in turn) return typeof turn.says === 'string' ? turn.says : JSON.stringify(turn.says)
  if ('hangs' in turn) return goOnForEver()
  process.stdout.write(turn.stdout ?? '')
  process.stderr.write(turn.stderr ?? '')
  process.exit(turn.exits)
}

function deafProcess(): number {
  const waiting = "process.on('SIGTERM', () => {}); setInterval(() => {}, 1000)"
  // The child ignores SIGTERM, and its timer keeps it alive. It inherits the output streams, so a
  // pipe to the caller stays open even when the parent has ended.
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
  // Never settles, so no closing event follows. The timer above keeps the process running; a
  // pending promise alone would not.
  return new Promise(() => {})
}

function tokens(prompt: string, answer: string) {
  // Counts four characters as one token, rounded up: 10 characters give 3, an empty text gives 0.
  return { input_tokens: Math.ceil(prompt.length / 4), output_tokens: Math.ceil(answer.length / 4) }
}

function event(content: object): void {
  // Without indentation, JSON.stringify escapes line breaks inside strings, so each event stays on
  // one line.
  console.log(JSON.stringify(content))
}

function fail(code: number, message: string): never {
  console.error(message)
  process.exit(code)
}
