import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { CliAdapter } from '@tolvane/providers/cli-adapter.ts'
import { promptText } from '@tolvane/providers/cli-prompt.ts'
import { CLAUDE_SPEC } from '@tolvane/providers/cli-spec.ts'
import type { CompletionRequest, CompletionResult, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { CommandLineAgents } from '../models/command-line-agents.ts'

/**
 * A route whose requests are answered by whoever reads them in a folder, where each is a text as `claude` gets it. The
 * answer to `1.txt` stands in `1.json` and is played back through the command.
 */
export class ReadByHand implements ProviderAdapter {
  readonly id = 'by-hand'
  readonly kind = 'cli'
  readonly model = 'a reader'
  /** The requests without an answer. */
  readonly unanswered: string[] = []
  readonly #file: string
  #count = 0

  /** The first request goes to `file.txt`, further ones to `file-2.txt` and so on. */
  constructor(file: string) {
    this.#file = file
    mkdirSync(path.dirname(file), { recursive: true })
  }

  async available() {
    return { available: true }
  }

  async complete(request: CompletionRequest): Promise<CompletionResult> {
    this.#count++
    const file = this.#count === 1 ? this.#file : `${this.#file}-${this.#count}`
    const prompt = promptText(request, CLAUDE_SPEC)
    const [asked, answer] = [`${file}.txt`, `${file}.json`]
    const isSame = existsSync(asked) && readFileSync(asked, 'utf8') === prompt
    if (!isSame) {
      writeFileSync(asked, prompt)
      if (existsSync(answer)) renameSync(answer, `${answer}.outdated`) // it answers other words
    }
    if (!existsSync(answer)) {
      this.unanswered.push(asked)
      throw new Error('Nobody has answered yet.')
    }
    return playedBack(request, readFileSync(answer, 'utf8'))
  }
}

async function playedBack(request: CompletionRequest, says: string): Promise<CompletionResult> {
  const commands = new CommandLineAgents()
  try {
    commands.claude.next({ says }, { says }) // an answer that can't be read is asked for twice
    const command = path.join(commands.folder, 'bin', 'claude')
    return await new CliAdapter('claude-cli', { ...CLAUDE_SPEC, command, retryDelayMs: 0 }).complete(request)
  } finally {
    commands.remove()
  }
}
