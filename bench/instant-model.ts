import { setImmediate as turnOfOthers } from 'node:timers/promises'
import { type CompletionRequest, NO_USAGE, type ProviderAdapter } from '@tolvane/providers/provider.ts'
import { madeUpAnswer, type Schema } from '@tolvane/testkit/models/made-up-answer.ts'
import { threadMs } from '@tolvane/testkit/thread-time.ts'

const TASK = { title: 'Send it', owner: 'Ben', due_at: null, needs_decision: false, confidence: 0.9, evidence: '' }
/** Of every mail, so that all that an agent can write is written. */
const KNOWN = { branch: 'Harbour', confidence: 0.9, tasks: [TASK, TASK], should_draft: true, body: 'Here it is.' }

/** Answers at once. What it takes to make up an answer is no part of the agents' own work. */
export class InstantModel implements ProviderAdapter {
  readonly id = 'codex-cli'
  readonly kind = 'cli'
  readonly model = 'instant'
  calls = 0
  thoughtMs = 0

  async available() {
    return { available: true }
  }

  async complete({ schema, messages }: CompletionRequest) {
    let value: unknown
    this.thoughtMs += threadMs(() => {
      const prompt = messages.map(({ content }) => content).join('\n')
      value = madeUpAnswer(schema as Schema, prompt, [{ about: '', answers: KNOWN }])
    })
    this.calls++
    await turnOfOthers()
    return { value, text: '', usage: NO_USAGE, costCents: null, provider: this.id, model: this.model, durationMs: 0 }
  }
}
