/*
 * Answers a single call, by its first arguments: the version, one `exec` turn, the sign-in status
 * or a sign-in. `exec` checks its flags, reads the prompt from standard input and reports the turn
 * as events, from `thread.started` to `turn.completed` or `turn.failed`. The sign-in commands talk
 * on standard error instead. What joins them is the state: `login` sets `signedIn`, by which
 * `exec` and `loginStatus` judge a call.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { text } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { agent, answerTo, call, event, fail, known, OWN_TOKENS, state, tokens } from './agent-run.ts'
import { type Schema, schemaFault } from './made-up-answer.ts'

/** The program behind the command `codex`. */
const { args } = call

/** What the service says to a call, by who is signed in. */
const SIGNED_OUT: Readonly<Record<string, string>> = {
  false: 'unexpected status 401 Unauthorized: Missing bearer or basic authentication in header',
  expired:
    'Your access token could not be refreshed because your refresh token has expired. Please log out and sign in again.',
}

/** It reads the file of a skill that the prompt names anywhere, and adds it for the model. These come with it. */
const NAMED_SKILL = /\$(?:openai-docs|skill-creator)(?![\w:-])/g

console.error('WARNING: proceeding, even though we could not update PATH') // There is nearly always something.
if (args[0] === '--version') {
  agent.record(call)
  console.log(state.version)
} else if (args[0] === 'exec') await exec()
else if (args.join(' ') === 'login status') await loginStatus()
else if (args.join(' ') === 'login') await login()
else fail(2, `error: unrecognized subcommand '${args[0]}'`)

async function exec(): Promise<void> {
  const { values, positionals } = known(2, args.slice(1), {
    json: { type: 'boolean' },
    ephemeral: { type: 'boolean' },
    sandbox: { type: 'string', short: 's' },
    'skip-git-repo-check': { type: 'boolean' },
    'ignore-user-config': { type: 'boolean' },
    config: { type: 'string', short: 'c', multiple: true },
    disable: { type: 'string', multiple: true },
    'output-schema': { type: 'string' },
    'output-last-message': { type: 'string', short: 'o' },
  })
  // Exactly one positional may be there, and it must be `-`. None at all joins to an empty text
  // and is refused too.
  if (positionals.join() !== '-') fail(2, 'error: the prompt is expected on standard input')
  if (!values['skip-git-repo-check'])
    fail(1, 'Not inside a trusted directory and --skip-git-repo-check was not specified.')
  const prompt = await text(process.stdin)
  const schemaFile = values['output-schema']
  const schema: Schema | undefined = schemaFile && JSON.parse(readFileSync(schemaFile, 'utf8'))
  // Whatever a call doesn't switch off is listed. The web setting is compared character by
  // character, so `web_search=disabled` without the quotes would still leave the web in the list.
  const reach = [
    ...(prompt.match(NAMED_SKILL) ?? []),
    ...(call.env.CODEX_EXEC_SERVER_URL === 'none' ? [] : ['commands and files']),
    ...(values.config?.includes('web_search="disabled"') ? [] : ['web']),
    ...['apps', 'image_generation'].filter((feature) => !values.disable?.includes(feature)),
    ...(values['ignore-user-config'] ? [] : ['MCP servers']),
  ]

  event({ type: 'thread.started', thread_id: crypto.randomUUID() })
  event({ type: 'turn.started' })
  const failed = (message: string): never => {
    event({ type: 'error', message })
    event({ type: 'turn.failed', error: { message } })
    process.exit(1)
  }
  // A missing sign-in goes before a faulty schema. The state becomes a key of `SIGNED_OUT`, as
  // `false` or `expired`. Signed in, the refusal is undefined without a schema and null with a
  // good one, and both let the call go on.
  const refusal = state.signedIn === true ? schema && schemaFault(schema) : SIGNED_OUT[`${state.signedIn}`]
  if (refusal) {
    // This has to come before `failed`, which ends the process, and a refused call never gets to
    // `answerTo`.
    agent.record({ ...call, prompt, schema, refusal })
    failed(refusal)
  }
  const answer = await answerTo({ prompt, schema, reach }, failed)
  event({ type: 'item.completed', item: { id: 'item_0', type: 'agent_message', text: answer } })
  const { input_tokens, output_tokens } = tokens(prompt, answer)
  // The cached tokens are part of the input here, not beside it: a prompt of 10 tokens is reported
  // as 10 + `OWN_TOKENS`, of which `OWN_TOKENS` are cached.
  const usage = { input_tokens: input_tokens + OWN_TOKENS, cached_input_tokens: OWN_TOKENS, output_tokens }
  event({ type: 'turn.completed', usage })
  if (values['output-last-message']) writeFileSync(values['output-last-message'], answer)
}

async function loginStatus(): Promise<void> {
  agent.record(call)
  await sleep(state.takesMs.status)
  // `expired` is a text and so counts as signed in here. Only `exec` turns such a sign-in down.
  if (!state.signedIn) fail(1, 'Not logged in')
  console.error('Logged in using ChatGPT')
}

async function login(): Promise<void> {
  agent.record(call)
  const waitingSignIn = crypto.randomUUID()
  agent.change({ waitingSignIn })
  console.error('Starting local login server. If your browser did not open, navigate to this URL to authenticate.')
  const opensBrowser = process.platform !== 'linux' || call.env.DISPLAY || call.env.WAYLAND_DISPLAY
  // On Linux without a display no browser opens, so nobody can finish the sign-in: the loop then
  // ends only by being cancelled.
  const doneAt = opensBrowser ? Date.now() + state.takesMs.signIn : Number.POSITIVE_INFINITY
  while (Date.now() < doneAt) {
    await sleep(10)
    // A later `login` puts its own id into the state, and the one that waited before sees that
    // within about 10 ms and gives up.
    if (agent.state.waitingSignIn !== waitingSignIn) fail(1, 'Error logging in: Login cancelled')
  }
  if (state.signIn === 'fails') fail(1, 'Error logging in: ada@example.com has no subscription')
  agent.change({ signedIn: true })
  console.error('Successfully logged in')
}
