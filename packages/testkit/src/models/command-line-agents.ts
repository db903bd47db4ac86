import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { ScriptedAgent } from './scripted-agent.ts'

/**
 * The commands `codex` and `claude`, installed and signed in. Each answers in the shape that it is asked for, until a
 * test tells it otherwise.
 *
 *     const agents = new CommandLineAgents()
 *     vi.stubEnv('PATH', agents.path)
 *     vi.stubEnv('DISPLAY', ':0') // where Codex opens the browser to sign in
 *     agents.codex.know('Invoice 4711', { category: 'needs_decision' })
 */
export class CommandLineAgents {
  readonly codex: ScriptedAgent
  readonly claude: ScriptedAgent
  /** The PATH with the commands in front. */
  readonly path: string
  /** Theirs alone, and gone with them. */
  readonly folder = mkdtempSync(path.join(tmpdir(), 'tolvane-agents-'))

  constructor() {
    const commands = path.join(this.folder, 'bin')
    mkdirSync(commands)
    this.path = [commands, process.env.PATH].join(path.delimiter)
    this.codex = this.#install('codex', 'codex-cli 0.177.4')
    this.claude = this.#install('claude', '2.1.358 (Claude Code)')
  }

  remove(): void {
    rmSync(this.folder, { recursive: true, force: true })
  }

  #install(command: string, version: string): ScriptedAgent {
    const scriptFolder = path.join(this.folder, command)
    const program = [process.execPath, path.join(import.meta.dirname, `${command}-command.ts`), scriptFolder]
    const launcher = `#!/bin/sh\nexec ${program.map((part) => `'${part}'`).join(' ')} "$@"\n`
    writeFileSync(path.join(this.folder, 'bin', command), launcher, { mode: 0o755 })
    return ScriptedAgent.create(scriptFolder, version)
  }
}
