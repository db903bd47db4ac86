import { ApiAdapter } from '@tolvane/providers/api-adapter.ts'
import type {
  AvailabilityReport,
  CompletionRequest,
  CompletionResult,
  ProviderAdapter,
} from '@tolvane/providers/provider.ts'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { FakeAnthropic } from '@tolvane/testkit/models/fake-anthropic.ts'
import { openApp } from '../../ipc/testing/open-app.ts'
import type { Outside } from '../../outside.ts'

/** The application with a mailbox, and behind every stage a model that finds one task in each mail and answers it. */
export function agentsApp(surroundings: Partial<Outside> = {}) {
  const route = new ScriptedRoute()
  const app = openApp({ adapters: { 'codex-cli': route }, ...surroundings })
  const { db, accounts } = app.services
  const accountId = accounts.connect({ email: 'me@tolvane.example' }).id
  return {
    ...app,
    route,
    /** Mail that has just come, each on a thread of its own. */
    receive(...subjects: string[]): void {
      const receivedAt = new Date().toISOString()
      for (const subject of subjects) {
        receive(db, { accountId, threadId: subject, subject, bodyText: 'Can you send me the list?', receivedAt })
      }
    },
  }
}

/** "mail 1", "mail 2" and so on. */
export function mails(count: number): string[] {
  return Array.from({ length: count }, (_, index) => `mail ${index + 1}`)
}

/** The API route through its real adapter, until a test puts something in the way. */
export class ScriptedRoute implements ProviderAdapter {
  report: AvailabilityReport = { available: true }
  /** Each call waits for it. */
  thinking = Promise.resolve()
  readonly requests: CompletionRequest[] = []
  readonly #turns: (Error | Promise<void> | null)[] = []
  readonly #model = new FakeAnthropic()
  readonly #api = new ApiAdapter({ client: this.#model.client })

  constructor() {
    this.know('the list', {
      category: 'needs_reply',
      tasks: [
        { title: 'Send the list', owner: null, due_at: null, needs_decision: false, confidence: 0.9, evidence: '' },
      ],
      should_draft: true,
      body: 'Here it is.',
    })
  }

  /** From now on it answers these fields so about all that holds the text. */
  know(about: string, answers: Readonly<Record<string, unknown>>): void {
    this.#model.know(about, answers)
  }

  get id(): string {
    return this.#api.id
  }

  get kind(): 'api' {
    return this.#api.kind
  }

  get model(): string {
    return this.#api.model
  }

  /** For the next calls, one each: it fails, it waits for the test, or it is answered (null). */
  next(...turns: (Error | Promise<void> | null)[]): void {
    this.#turns.push(...turns)
  }

  async available(): Promise<AvailabilityReport> {
    return this.report
  }

  async complete(request: CompletionRequest): Promise<CompletionResult> {
    this.requests.push(request)
    await this.thinking
    const turn = await this.#turns.shift()
    if (turn instanceof Error) throw turn
    return this.#api.complete(request)
  }
}
