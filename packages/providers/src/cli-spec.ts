/** How one subscription's command-line agent is called and read. */
export interface CliSpec {
  readonly command: string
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
  readonly setupHint?: string
  /** Asks whether the agent is signed in. */
  readonly availabilityArgs?: readonly string[]
  /** Signs in interactively. Absent: that cannot be done from here. */
  readonly connectArgs?: readonly string[]
  readonly parseEvents?: 'codex' | 'claude'
  readonly model: string
  readonly timeoutMs: number
  readonly retryDelayMs?: number
  /** Absent: each attempt runs in a scratch folder of its own. */
  readonly cwd?: string
  readonly env?: Readonly<Record<string, string>>
}

export const CODEX_SPEC: CliSpec = {
  command: 'codex',
  args: [
    ...['exec', '--json', '--ephemeral', '-s', 'read-only'],
    '--skip-git-repo-check', // A scratch folder is no repository, and there it would not start.
    ...['{schemaArgs}', '-o', '{outFile}', '-'],
  ],
  promptVia: 'stdin',
  schemaArgs: ['--output-schema', '{schemaFile}'],
  resultFrom: 'file',
  setupHint:
    'Install the Codex CLI, then choose Connect Codex here or run `codex login` and sign in with the ChatGPT account ' +
    'your subscription is on. `codex doctor` checks the install, config and auth in one go.',
  availabilityArgs: ['login', 'status'],
  connectArgs: ['login'],
  parseEvents: 'codex',
  model: 'codex-cli',
  timeoutMs: 240_000,
}

export const CLAUDE_SPEC: CliSpec = {
  command: 'claude',
  args: [
    ...['-p', '--output-format', 'json', '--permission-mode', 'dontAsk'],
    ...['--disallowedTools', '*', '--no-session-persistence'],
  ],
  promptVia: 'stdin',
  resultFrom: 'stdout',
  unwrap: 'result',
  schemaInPrompt: true,
  setupHint:
    'Install Claude Code — `npm install -g @anthropic-ai/claude-code`, or the installer for your platform — then run ' +
    '`claude` once and sign in with `/login`.',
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
