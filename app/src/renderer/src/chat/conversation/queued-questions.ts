import { keepText, keptText } from '../../window/kept-text.ts'
import type { ChatDraft } from './chat-draft.ts'
import type { Mentionable } from './mentions.ts'

/** A question as it was sent, whether it is asked at once or waits. */
export interface QueuedQuestion extends ChatDraft {
  /** Its own within the conversation. */
  readonly id: number
}

export const MAX_QUEUED_QUESTIONS = 500

/** What waits in a conversation. It outlives the window and the application. */
export function readQueuedQuestions(key: string): QueuedQuestion[] {
  const stored = readStored(key)
  return Array.isArray(stored) ? stored.slice(0, MAX_QUEUED_QUESTIONS).flatMap(toQuestion) : []
}

/** Where nothing can be stored, the questions wait as long as the window lives. */
export function writeQueuedQuestions(key: string, questions: readonly QueuedQuestion[]): void {
  keepText(key, questions.length === 0 ? null : JSON.stringify(questions))
}

/** A question in one line. */
export function queuedLabel(body: string, maxLength = 72): string {
  const line = body.replace(/\s+/g, ' ').trim()
  return line.length <= maxLength ? line : `${line.slice(0, maxLength - 1)}…`
}

function readStored(key: string): unknown {
  try {
    return JSON.parse(keptText(key) ?? '[]')
  } catch {
    return []
  }
}

function toQuestion(stored: unknown): QueuedQuestion[] {
  const { id, body, refs } = (stored ?? {}) as Partial<Record<keyof QueuedQuestion, unknown>>
  if (typeof id !== 'number' || typeof body !== 'string') return []
  return [{ id, body, refs: Array.isArray(refs) ? refs.flatMap(toMentionable) : [] }]
}

function toMentionable(stored: unknown): Mentionable[] {
  const { threadId, subject } = (stored ?? {}) as Partial<Record<keyof Mentionable, unknown>>
  return typeof threadId === 'string' && typeof subject === 'string' ? [{ threadId, subject }] : []
}
