import type { MessageBatch, MessageBatchIndividualResponse } from '@anthropic-ai/sdk/resources/messages/batches'
import type {
  Message,
  MessageCreateParamsNonStreaming,
  TextBlockParam,
  Tool,
} from '@anthropic-ai/sdk/resources/messages/messages'
import { type BatchResult, type BatchStatus, type CompletionRequest, NO_USAGE, type TokenUsage } from './provider.ts'

/** With a schema the model can only call one tool, and so answers in the schema's shape. */
export function messageParams(
  request: CompletionRequest,
  model: string,
  defaultMaxTokens: number,
): MessageCreateParamsNonStreaming {
  const params = {
    model,
    max_tokens: request.maxTokens ?? defaultMaxTokens,
    system: request.system,
    messages: request.messages.map(({ role, content }) => ({ role, content })),
  }
  if (!request.schema) return params
  const name = request.schemaName ?? 'result'
  const input_schema = request.schema as Tool.InputSchema
  return {
    ...params,
    tools: [{ name, description: 'Return the result in the required shape.', strict: true, input_schema }],
    tool_choice: { type: 'tool', name },
  }
}

/** The system text, marked for the cache when the caller asks for it and the API would take it. */
export function cachedSystem({ system, cachePrefix }: CompletionRequest, model: string): string | TextBlockParam[] {
  const minimum = (MIN_CACHEABLE[model] ?? 1024) * CHARS_PER_TOKEN
  if (cachePrefix !== true || system.length < minimum) return system
  return [{ type: 'text', text: system, cache_control: { type: 'ephemeral' } }]
}

const CHARS_PER_TOKEN = 3.6

/** The shortest prompt, in tokens, that the API caches. */
const MIN_CACHEABLE: Readonly<Record<string, number>> = {
  'claude-haiku-4-5': 4096,
  'claude-sonnet-5': 1024,
  'claude-opus-5': 512,
}

/** Undefined when the answer didn't come to its end: a refusal or a spent limit can cut the tool's input off. */
export function toolInput({ content, stop_reason }: Message): unknown {
  return stop_reason === 'tool_use' ? content.find((block) => block.type === 'tool_use')?.input : undefined
}

export function proseOf({ content }: Message): string {
  return content.map((block) => (block.type === 'text' ? block.text : '')).join('')
}

export function tokenUsage({ usage }: Message): TokenUsage {
  return {
    inputTokens: usage.input_tokens,
    outputTokens: usage.output_tokens,
    cacheReadTokens: usage.cache_read_input_tokens ?? 0,
    cacheWriteTokens: usage.cache_creation_input_tokens ?? 0,
  }
}

export function batchStatus({ id, processing_status, request_counts: counts }: MessageBatch): BatchStatus {
  return {
    batchId: id,
    processing: counts.processing,
    succeeded: counts.succeeded,
    errored: counts.errored + counts.expired + counts.canceled,
    ended: processing_status === 'ended',
  }
}

export function batchResult({ custom_id: customId, result }: MessageBatchIndividualResponse): BatchResult {
  if (result.type !== 'succeeded') return { customId, usage: NO_USAGE, error: result.type }
  const { message } = result
  const usage = tokenUsage(message)
  if (message.stop_reason === 'end_turn') return { customId, value: { text: proseOf(message) }, usage }
  const value = toolInput(message)
  return value === undefined ? { customId, usage, error: 'errored' } : { customId, value, usage }
}
