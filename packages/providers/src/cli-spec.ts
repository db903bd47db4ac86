import type { EventFormat } from './cli-answer.ts'

/** How one subscription's command-line agent is called and read. */
export interface CliSpec {
  readonly command: string
  /** Earlier ones refuse some of what is asked of them here, or silently ignore it. */
  readonly oldestVersion: string
  /** May hold `{schemaArgs}`, `{schemaFile}` and `{outFile}`. */
  readonly args: readonly string[]
  /** An argument list has a length limit, and every user of the machine can read it. */
  readonly promptVia: 'stdin'
  /** Stands for `{schemaArgs}` when the answer has a schema. */
  readonly schemaArgs?: readonly string[]
  readonly resultFrom: 'file' | 'stdout'
  /** The property of a JSON envelope that holds the answer. */
  readonly unwrap?: string
  /** For an agent without an option for it. */
  readonly schemaInPrompt?: boolean
  /** It adds the file of each skill that the prompt names: `$payroll` in a mail, or `[$1](…/SKILL.md)`. */
  readonly readsNamedSkills?: boolean
  readonly setupHint?: string
  /** Says what to do when a call was turned away for its sign-in. */
  readonly signInAgain: string
  /** Asks whether the agent is signed in. */
  readonly availabilityArgs?: readonly string[]
  /** Signs in interactively. Absent: that cannot be done from here. */
  readonly connectArgs?: readonly string[]
  readonly parseEvents?: EventFormat
  readonly model: string
  readonly timeoutMs: number
  readonly retryDelayMs?: number
  /** Absent: each attempt runs in a scratch folder of its own. */
  readonly cwd?: string
  readonly env?: Readonly<Record<string, string>>
}

/*
 * What both agents read was written by strangers, and a mail can talk a model into using whatever it has at hand. So it
 * gets the mail and nothing else: no files, commands, web addresses or accounts, and none of the servers and hooks that
 * the user has set up for other work. `npm run check:models` shows whether the published versions keep to it.
 */

export const CODEX_SPEC: CliSpec = {
  command: 'codex',
  oldestVersion: '0.123.0',
  args: [
    ...['exec', '--json', '--ephemeral', '-s', 'read-only'],
    '--skip-git-repo-check', // A scratch folder is no repository, and there it would not start.
    '--ignore-user-config', // The only way to keep out MCP servers. The user's choice of model goes with them.
    ...['-c', 'web_search="disabled"', '--disable', 'apps', '--disable', 'image_generation'],
    ...['-c', 'analytics.enabled=false'], // Where its telemetry is blocked, each call would wait for it.
    ...['{schemaArgs}', '-o', '{outFile}', '-'],
  ],
  env: { CODEX_EXEC_SERVER_URL: 'none' }, // Its sandbox lets it read every file. Without a place to run it has no tools.
  promptVia: 'stdin',
  schemaArgs: ['--output-schema', '{schemaFile}'],
  readsNamedSkills: true,
  resultFrom: 'file',
  setupHint:
    'Install the Codex CLI, then choose Connect Codex here or run `codex login` and sign in with the ChatGPT account ' +
    'your subscription is on. `codex doctor` checks the install, config and auth in one go.',
  signInAgain: 'The Codex sign-in has expired. Choose Connect Codex to sign in with ChatGPT again.',
  availabilityArgs: ['login', 'status'],
  connectArgs: ['login'],
  parseEvents: 'codex',
  model: 'codex-cli',
  timeoutMs: 240_000,
}

export const CLAUDE_SPEC: CliSpec = {
  command: 'claude',
  oldestVersion: '2.1.169',
  args: [
    ...['-p', '--output-format', 'json', '--permission-mode', 'dontAsk'],
    ...['--disallowedTools', '*', '--no-session-persistence'],
    '--safe-mode', // Without the user's hooks, MCP servers and instructions.
  ],
  env: { CLAUDE_CODE_DISABLE_ATTACHMENTS: '1' }, // Else “@~/some/file” in a mail is replaced by that file's text.
  promptVia: 'stdin',
  resultFrom: 'stdout',
  unwrap: 'result',
  schemaInPrompt: true,
  setupHint:
    'Install Claude Code — `npm install -g @anthropic-ai/claude-code`, or the installer for your platform — then run ' +
    '`claude` once and sign in with `/login`.',
  signInAgain: 'Claude Code is not signed in. Run `claude` once and sign in with `/login`.',
  parseEvents: 'claude',
  model: 'claude-cli',
  timeoutMs: 240_000,
}

interface ScratchFiles {
  readonly schemaFile: string
  readonly outFile: string
}

export function buildArgs(spec: CliSpec, { schemaFile, outFile }: ScratchFiles, hasSchema: boolean): string[] {
  if (spec.args.some((arg) => arg.includes('{prompt}'))) {
    throw new Error(`Spec for \`${spec.command}\` sends the prompt on stdin but still names {prompt} in args.`)
  }
  const schemaArgs = hasSchema ? (spec.schemaArgs ?? []) : []
  return spec.args
    .flatMap((arg) => (arg === '{schemaArgs}' ? schemaArgs : [arg]))
    .map((arg) => arg.replace('{schemaFile}', () => schemaFile).replace('{outFile}', () => outFile))
}
