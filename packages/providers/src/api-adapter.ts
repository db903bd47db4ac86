import type { MessageBatch, MessageBatchIndividualResponse } from '@anthropic-ai/sdk/resources/messages/batches'
import type { Message, MessageCreateParamsNonStreaming } from '@anthropic-ai/sdk/resources/messages/messages'
import {
  batchResult,
  batchStatus,
  cachedSystem,
  messageParams,
  proseOf,
  tokenUsage,
  toolInput,
} from './api-messages.ts'
import { costCents } from './pricing.ts'
import type {
  AvailabilityReport,
  BatchProviderAdapter,
  BatchRequest,
  BatchResult,
  BatchStatus,
  CompletionRequest,
  CompletionResult,
} from './provider.ts'
import { ProviderError, SchemaViolationError, TimeOutError } from './provider-errors.ts'

/** The part of the API's client that this route uses. */
export interface MessagesClient {
  readonly messages: {
    create(
      params: MessageCreateParamsNonStreaming,
      options?: { timeout?: number; maxRetries?: number },
    ): PromiseLike<Message>
    readonly batches: {
      create(params: {
        requests: { custom_id: string; params: MessageCreateParamsNonStreaming }[]
      }): PromiseLike<MessageBatch>
      retrieve(batchId: string): PromiseLike<MessageBatch>
      results(batchId: string): PromiseLike<AsyncIterable<MessageBatchIndividualResponse>>
      cancel(batchId: string): PromiseLike<MessageBatch>
    }
  }
}

export interface ApiAdapterOptions {
  readonly model?: string
  /** The default limit of an answer. */
  readonly maxTokens?: number
  /** Absent: the environment's, read once. */
  readonly apiKey?: string
  readonly client?: MessagesClient
}

const ID = 'anthropic-api'
const DEFAULT_MAX_TOKENS = 2048

/** The Anthropic API: the only route with a bill, and the only one that takes batches. */
export class ApiAdapter implements BatchProviderAdapter {
  readonly id = ID
  readonly kind = 'api'
  readonly model: string
  readonly #maxTokens: number
  readonly #apiKey: string | undefined
  #client: MessagesClient | undefined

  constructor({ model, maxTokens, apiKey = process.env.ANTHROPIC_API_KEY, client }: ApiAdapterOptions = {}) {
    this.model = model ?? 'claude-haiku-4-5'
    this.#maxTokens = maxTokens ?? DEFAULT_MAX_TOKENS
    this.#apiKey = apiKey
    this.#client = client
  }

  /** Makes no request: a wrong key shows when the first call fails. */
  async available(): Promise<AvailabilityReport> {
    if (this.#client || this.#apiKey) return { available: true, detail: this.model }
    return { available: false, reason: 'No ANTHROPIC_API_KEY is set. Add one to .env to use the API route.' }
  }

  async complete(request: CompletionRequest): Promise<CompletionResult> {
    const startedAt = performance.now()
    const messages = await this.#messages()
    const params = messageParams(request, this.model, this.#maxTokens)
    params.system = cachedSystem(request, this.model)
    const message = await created(messages, params, request.timeoutMs)
    const usage = tokenUsage(message)
    const value = request.schema ? toolInput(message) : { text: proseOf(message) }
    if (value === undefined) throw new SchemaViolationError(ID)
    return {
      value,
      text: request.schema ? JSON.stringify(value) : proseOf(message),
      usage,
      costCents: costCents(this.model, usage),
      provider: ID,
      model: message.model,
      durationMs: Math.round(performance.now() - startedAt),
    }
  }

  async submitBatch(requests: readonly BatchRequest[]): Promise<BatchStatus> {
    const { batches } = await this.#messages()
    const items = requests.map(({ customId, request }) => ({
      custom_id: customId,
      params: messageParams(request, this.model, DEFAULT_MAX_TOKENS),
    }))
    return batchStatus(await batches.create({ requests: items }))
  }

  async batchStatus(batchId: string): Promise<BatchStatus> {
    const { batches } = await this.#messages()
    return batchStatus(await batches.retrieve(batchId))
  }

  async batchResults(batchId: string): Promise<BatchResult[]> {
    const { batches } = await this.#messages()
    const results: BatchResult[] = []
    for await (const entry of await batches.results(batchId)) results.push(batchResult(entry))
    return results
  }

  async cancelBatch(batchId: string): Promise<void> {
    const { batches } = await this.#messages()
    await batches.cancel(batchId)
  }

  /** The client is loaded with the first call: that takes longer than most of the start, and few use this route. */
  async #messages(): Promise<MessagesClient['messages']> {
    if (!this.#client) {
      if (!this.#apiKey) throw new ProviderError(ID, 'No ANTHROPIC_API_KEY is set.', { transient: false })
      const { Anthropic } = await import('@anthropic-ai/sdk')
      this.#client ??= new Anthropic({ apiKey: this.#apiKey })
    }
    return this.#client.messages
  }
}

async function created(
  messages: MessagesClient['messages'],
  params: MessageCreateParamsNonStreaming,
  timeoutMs: number | undefined,
): Promise<Message> {
  // A second try inside the client would start the time limit anew.
  const options = timeoutMs === undefined ? undefined : { timeout: timeoutMs, maxRetries: 0 }
  try {
    return await messages.create(params, options)
  } catch (error) {
    throw await failedCall(error)
  }
}

async function failedCall(error: unknown): Promise<ProviderError> {
  const { APIError, APIConnectionError, APIConnectionTimeoutError } = await import('@anthropic-ai/sdk')
  if (!(error instanceof APIError)) {
    const message = error instanceof Error ? error.message : String(error)
    return new ProviderError(ID, message, { transient: false, cause: error })
  }
  const status: number | undefined = error.status
  // Without a status there was no answer: no connection, or no time left.
  const transient = error instanceof APIConnectionError || status === 429 || (status !== undefined && status >= 500)
  const message = error.message.replace(/^\d{3} /, '') // the status once more
  const Failure = error instanceof APIConnectionTimeoutError ? TimeOutError : ProviderError
  return new Failure(ID, `Anthropic API ${status ?? ''}: ${message}`.trim(), { transient, cause: error })
}
