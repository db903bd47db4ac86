/*
 * Answers a single call: `--version` prints the version from the state, and anything else goes to
 * `print`. That takes the prompt from standard input, adds the files it names, lists in `reach`
 * what the flags leave open, and hands it all to `answerTo`. Good or bad, the outcome is one
 * `result` event, and a bad one also ends the process with status 1.
 */
import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { text } from 'node:stream/consumers'
import { agent, answerTo, call, event, fail, known, OWN_TOKENS, state, tokens } from './agent-run.ts'

/** The program behind the command `claude`. */
if (call.args[0] === '--version') {
  agent.record(call)
  console.log(state.version)
} else await print()

async function print(): Promise<void> {
  const { values } = known(1, call.args, {
    print: { type: 'boolean', short: 'p' },
    'output-format': { type: 'string' },
    'permission-mode': { type: 'string' },
    disallowedTools: { type: 'string' },
    'no-session-persistence': { type: 'boolean' },
    'safe-mode': { type: 'boolean' },
  })
  if (!values.print || values['output-format'] !== 'json') fail(1, 'Error: only print mode with JSON output is known')
  const typed = await text(process.stdin)
  const prompt = call.env.CLAUDE_CODE_DISABLE_ATTACHMENTS ? typed : withAttachedFiles(typed)
  const reach = [
    ...(values.disallowedTools === '*' ? [] : ['commands, files and web']),
    ...(values['safe-mode'] ? [] : ['MCP servers and hooks']),
  ]
  const failed = (result: string, status: number | null = null): never => {
    event({ type: 'result', subtype: 'success', is_error: true, api_error_status: status, result })
    process.exit(1)
  }
  if (!state.signedIn) failed('Not logged in · Please run /login')
  if (state.signedIn === 'expired') failed('Failed to authenticate. API Error: 401 OAuth token has expired.', 401)
  // Only what follows the last marker counts, and it has to be JSON to the very end of the prompt.
  // Without a marker `slice(1)` leaves nothing, so the schema is undefined and `JSON.parse` isn't
  // called.
  const schema = prompt.split('It must validate against this JSON Schema:').slice(1).at(-1)
  const answer = await answerTo({ prompt, schema: schema && JSON.parse(schema), reach }, failed)
  const usage = { ...tokens(prompt, answer), cache_read_input_tokens: OWN_TOKENS, cache_creation_input_tokens: 0 }
  event({ type: 'result', subtype: 'success', is_error: false, api_error_status: null, result: answer, usage })
}

/** Puts the text of every file that the prompt names as “@path” into it, unasked. */
function withAttachedFiles(prompt: string): string {
  // An “@” inside a word, as in a mail address, is no mention.
  return prompt.replace(/(?<=^|\s)@(\S+)/g, (mention, path: string) => {
    try {
      return `${mention}\n${readFileSync(path.replace(/^~/, homedir()), 'utf8')}`
    } catch {
      return mention
    }
  })
}
