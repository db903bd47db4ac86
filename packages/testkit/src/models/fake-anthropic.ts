import Anthropic from '@anthropic-ai/sdk'
import type { MessageCreateParamsNonStreaming } from '@anthropic-ai/sdk/resources/messages/messages'
import { ANSWER_FORMS, type AnswerForm } from './answer-forms.ts'
import { type Knowledge, madeUpAnswer, type Schema, schemaFault } from './made-up-answer.ts'

type MessageRequest = MessageCreateParamsNonStreaming

/** What the API does with one message request, instead of making up an answer. */
export type ApiTurn =
  /** Text comes as prose, anything else as the input of the tool, perhaps with a sentence before it. */
  | { readonly says: unknown; readonly preface?: string; readonly stopReason?: string }
  | { readonly refuses: number; readonly message: string }
  | { readonly hangs: true }

/** Happens while the model thinks. Its answer is made up all the same. */
interface Meanwhile {
  readonly meanwhile: () => void
}

interface Batch {
  readonly items: readonly { readonly custom_id: string; readonly params: MessageRequest }[]
  canceled: boolean
  /** Null while the batch is being worked on. */
  results: readonly { readonly custom_id: string; readonly result: { readonly type: string } }[] | null
}

/** The Anthropic API behind its real client, but without the network. */
export class FakeAnthropic {
  readonly client = new Anthropic({
    apiKey: 'sk-test',
    baseURL: 'https://anthropic.invalid',
    maxRetries: 0,
    fetch: (url, init) => this.#respond(new URL(String(url)).pathname, init),
  })
  /** The message requests, those of batches included. */
  readonly requests: MessageRequest[] = []
  /** While it is, no batch ends. Otherwise a batch ends as soon as somebody asks about it. */
  busy = false
  /** How the answers come out that it makes up. Null: in perfect form. */
  answersAs: AnswerForm | null = null
  readonly #turns: (ApiTurn | Meanwhile)[] = []
  readonly #knowledge: Knowledge[] = []
  readonly #batches = new Map<string, Batch>()
  readonly #cached = new Set<string>()

  /** For the next message requests, one each. */
  next(...turns: (ApiTurn | Meanwhile)[]): void {
    this.#turns.push(...turns)
  }

  /** From now on it answers these fields so about any mail that holds the text. */
  know(about: string, answers: Knowledge['answers']): void {
    this.#knowledge.push({ about, answers })
  }

  async #respond(path: string, init: RequestInit = {}): Promise<Response> {
    const [, id, verb] = /^\/v1\/messages\/batches\/([^/]+)(?:\/(\w+))?$/.exec(path) ?? []
    if (id) return this.#batchResponse(id, verb)
    const body = JSON.parse(String(init.body))
    if (path === '/v1/messages/batches') return this.#newBatch(body.requests)
    const turn = this.#turnFor(body)
    if ('hangs' in turn) return aborted(init.signal)
    if ('refuses' in turn) return refusal(turn)
    return Response.json(this.#message(body, turn))
  }

  #turnFor(request: MessageRequest): ApiTurn {
    this.requests.push(request)
    const schema = schemaOf(request)
    const fault = schema && schemaFault(schema)
    if (fault) return { refuses: 400, message: `tools.0.custom: ${fault}` }
    const turn = this.#turns.shift()
    if (turn && !('meanwhile' in turn)) return turn
    turn?.meanwhile()
    return schema ? this.#madeUp(request, schema) : { says: 'A made-up answer.' }
  }

  #madeUp({ messages }: MessageRequest, schema: Schema): ApiTurn {
    const prompt = messages.map((message) => message.content).join('\n')
    const answer = madeUpAnswer(schema, prompt, this.#knowledge)
    if (this.answersAs === null) return { says: answer }
    // The tool's input is never text, so one that was cut off still comes as an object.
    if (this.answersAs === 'cut off in the middle') return { says: firstHalf(answer), stopReason: 'max_tokens' }
    return { says: ANSWER_FORMS[this.answersAs](answer, schema) }
  }

  #message(request: MessageRequest, { says, preface, stopReason }: Extract<ApiTurn, { says: unknown }>) {
    const prose = (text: string) => ({ type: 'text', text, citations: null })
    const answer =
      typeof says === 'string' ? prose(says) : { type: 'tool_use', id: 'toolu_1', name: toolName(request), input: says }
    return {
      id: `msg_${this.requests.length}`,
      type: 'message',
      role: 'assistant',
      model: `${request.model}-20251001`,
      content: preface === undefined ? [answer] : [prose(preface), answer],
      stop_reason: stopReason ?? (answer.type === 'text' ? 'end_turn' : 'tool_use'),
      usage: this.#usage(request, JSON.stringify(says)),
    }
  }

  /** A marked system text is written to the cache at first and read from it from then on. */
  #usage({ system, messages }: MessageRequest, answer: string) {
    const tokens = (text: unknown) => Math.ceil(JSON.stringify(text).length / 4)
    const usage = { input_tokens: tokens(messages), output_tokens: tokens(answer) }
    if (!Array.isArray(system)) return { ...usage, input_tokens: tokens([system, messages]) }
    const known = this.#cached.has(system[0].text)
    this.#cached.add(system[0].text)
    return { ...usage, [known ? 'cache_read_input_tokens' : 'cache_creation_input_tokens']: tokens(system) }
  }

  #newBatch(items: Batch['items']): Response {
    const id = `msgbatch_${this.#batches.size + 1}`
    const batch = { items, canceled: false, results: null }
    this.#batches.set(id, batch)
    return batchRecord(id, batch)
  }

  #batchResponse(id: string, verb: string | undefined): Response {
    const batch = this.#batches.get(id)
    if (!batch) return refusal({ refuses: 404, message: 'No such batch.' })
    if (verb === 'results') return new Response(batch.results?.map((result) => JSON.stringify(result)).join('\n'))
    if (verb === 'cancel') {
      if (batch.results) return refusal({ refuses: 400, message: 'The batch has ended.' })
      batch.canceled = true
    } else if (!this.busy) batch.results ??= batch.items.map((item) => this.#batchResult(item, batch.canceled))
    return batchRecord(id, batch)
  }

  #batchResult({ custom_id, params }: Batch['items'][number], canceled: boolean) {
    if (canceled) return { custom_id, result: { type: 'canceled' } }
    const turn = this.#turnFor(params)
    if ('hangs' in turn) return { custom_id, result: { type: 'expired' } }
    if ('refuses' in turn) return { custom_id, result: { type: 'errored', error: errorBody(turn) } }
    return { custom_id, result: { type: 'succeeded', message: this.#message(params, turn) } }
  }
}

/** What is there of an object by the time that half of it is written. */
function firstHalf(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  const written = Object.entries(value).slice(0, Math.ceil(Object.keys(value).length / 2))
  const [last] = written.splice(-1)
  const fields = last ? [...written, [last[0], firstHalf(last[1])]] : []
  return Array.isArray(value) ? fields.map(([, item]) => item) : Object.fromEntries(fields)
}

function toolName({ tool_choice: choice }: MessageRequest): string {
  return choice?.type === 'tool' ? choice.name : 'result'
}

function schemaOf({ tools }: MessageRequest): Schema | undefined {
  return tools?.[0] && 'input_schema' in tools[0] ? (tools[0].input_schema as Schema) : undefined
}

function batchRecord(id: string, { items, canceled, results }: Batch): Response {
  const count = (type: string) => results?.filter(({ result }) => result.type === type).length ?? 0
  return Response.json({
    id,
    type: 'message_batch',
    processing_status: results ? 'ended' : canceled ? 'canceling' : 'in_progress',
    request_counts: {
      processing: results ? 0 : items.length,
      succeeded: count('succeeded'),
      errored: count('errored'),
      canceled: count('canceled'),
      expired: count('expired'),
    },
    results_url: results && `https://anthropic.invalid/v1/messages/batches/${id}/results`,
  })
}

function refusal(turn: Extract<ApiTurn, { refuses: number }>): Response {
  return Response.json(errorBody(turn), { status: turn.refuses })
}

function errorBody({ refuses, message }: Extract<ApiTurn, { refuses: number }>) {
  return { type: 'error', error: { type: refuses === 429 ? 'rate_limit_error' : 'api_error', message } }
}

function aborted(signal: AbortSignal | null | undefined): Promise<never> {
  return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
}
