import { type AskInput, Vesk } from '@tolvane/agents/vesk/vesk.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { AgentRepo } from '@tolvane/core/repos/agents/agents.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import type { ProviderRegistry } from '@tolvane/providers/model-routes.ts'
import type { ChatOutcome } from '#shared/views/chat.ts'
import { AgentLock } from './agent-lock.ts'

export interface VeskQuestionsOptions {
  readonly db: Db
  readonly journal: Journal
  readonly providers: ProviderRegistry
}

/** Without a `turnId` the question never became part of the conversation, and `error` says why. */
export interface Answered extends Omit<ChatOutcome, 'turn'> {
  readonly turnId?: string
}

/** Takes what the user asks Vesk, one question at a time: who is watching the panel would take a queue for silence. */
export class VeskQuestions {
  readonly #options: VeskQuestionsOptions
  readonly #asking = new AgentLock<'vesk'>()
  #latest: AskInput | undefined

  constructor(options: VeskQuestionsOptions) {
    this.#options = options
  }

  /** Whether the question that is out belongs to this conversation. */
  isAnswering(threadId: string | null, taskId?: string): boolean {
    const isSame = taskId === this.#latest?.taskId && (taskId !== undefined || threadId === this.#latest?.threadId)
    return isSame && this.#asking.held('vesk')
  }

  /** Never fails: the outcome says what went wrong. */
  async ask(input: AskInput): Promise<Answered> {
    const question = input.question.trim()
    if (question === '') return refusal('Nothing was asked.')
    const busy = () => refusal('Vesk is still reading the last one. Ask again in a moment.')
    return this.#asking.run('vesk', busy, async () => {
      this.#latest = input
      try {
        return await this.#ask({ ...input, question })
      } catch (error) {
        return refusal(failureText(error))
      }
    })
  }

  async #ask(input: AskInput): Promise<Answered> {
    const { db, journal, providers } = this.#options
    if (input.taskId !== undefined && !new TaskRepo(db).byId(input.taskId)) {
      return refusal('That task no longer exists.')
    }
    if (new AgentRepo(db).get('vesk')?.enabled === 0) return refusal('Vesk is turned off — see Agents.')
    const provider = providers.for('chat')
    const { available, reason = 'unknown' } = await provider.available()
    if (!available) return refusal(`The ${provider.id} route is not usable: ${reason}`)
    return new Vesk({ db, journal, provider, profile: new SettingsRepo(db).profile() }).ask(input)
  }
}

function refusal(error: string): Answered {
  return { dropped: [], costCents: null, durationMs: 0, error, limitReached: false }
}
