import { NO_USAGE, type TokenUsage } from './provider.ts'
import { SchemaViolationError } from './provider-errors.ts'

export type JevQuestion =
  /** Yes or no. */
  | { readonly type: 'noul'; readonly instructions: string }
  /** One of several options, each with its description. */
  | { readonly type: 'choice'; readonly instructions: string; readonly criteria: Readonly<Record<string, string>> }
  /** A level on a scale that starts at 0. */
  | { readonly type: 'score'; readonly instructions: string; readonly criteria: readonly string[] }

/** By a question id that the caller chooses. */
export type JevQuestions = Readonly<Record<string, JevQuestion>>

type Probabilities = Readonly<Record<string, number>>

export type JevAnswer =
  /** The probability of yes. */
  | { readonly type: 'noul'; readonly noul: number }
  | {
      readonly type: 'choice'
      readonly choice: string
      readonly probabilities: Probabilities
      readonly confidence: number
    }
  | {
      readonly type: 'score'
      readonly score: number
      readonly probabilities: Probabilities
      readonly confidence: number
      readonly legend: Readonly<Record<string, string>>
    }

/** Each question has an answer of its own type. */
export type JevAnswers<Questions extends JevQuestions> = {
  readonly [Id in keyof Questions]: Extract<JevAnswer, { type: Questions[Id]['type'] }>
}

export interface JevReply<Questions extends JevQuestions> {
  readonly model: string
  readonly answers: JevAnswers<Questions>
  readonly usage: TokenUsage
}

const SUM_TOLERANCE = 0.001
const SCORE_TOLERANCE = 0.01

/**
 * Agents store decisions from these answers, so one that is not sound in every part is refused whole. Nothing of a
 * refused body is kept, and nothing of a good one but the fields named here.
 */
export function validateJevResult<Questions extends JevQuestions>(
  body: unknown,
  questions: Questions,
): JevReply<Questions> {
  const ids = Object.keys(questions)
  check(isRecord(body))
  const { model, answers, usage } = body
  check(typeof model === 'string' && model !== '')
  check(isRecord(answers) && hasExactly(answers, ids))
  check(isRecord(usage) && isCount(usage.input_tokens) && isCount(usage.output_tokens))
  return {
    model,
    answers: Object.fromEntries(
      ids.map((id) => [id, soundAnswer(answers[id], questions[id])]),
    ) as JevAnswers<Questions>,
    usage: { ...NO_USAGE, inputTokens: usage.input_tokens, outputTokens: usage.output_tokens },
  }
}

function soundAnswer(answer: unknown, question: JevQuestion): JevAnswer {
  check(isRecord(answer) && answer.type === question.type)
  if (question.type === 'noul') {
    check(isProbability(answer.noul))
    return { type: 'noul', noul: answer.noul }
  }
  const { probabilities, confidence } = answer
  check(isProbability(confidence))
  if (question.type === 'choice') {
    const { choice } = answer
    check(isDistribution(probabilities, Object.keys(question.criteria)))
    check(typeof choice === 'string' && Object.hasOwn(probabilities, choice))
    check(probabilities[choice] + SUM_TOLERANCE >= Math.max(...Object.values(probabilities)))
    return { type: 'choice', choice, probabilities, confidence }
  }
  const { score, legend } = answer
  const levels = Object.keys(question.criteria)
  check(isDistribution(probabilities, levels))
  const expected = levels.reduce((sum, level) => sum + Number(level) * probabilities[level], 0)
  check(typeof score === 'number' && Math.abs(score - expected) <= SCORE_TOLERANCE)
  check(isLegend(legend, levels))
  return { type: 'score', score, probabilities, confidence, legend }
}

function check(sound: boolean): asserts sound {
  if (!sound) throw new SchemaViolationError('jev')
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

function hasExactly(record: Record<string, unknown>, keys: readonly string[]): boolean {
  return Object.keys(record).length === keys.length && keys.every((key) => Object.hasOwn(record, key))
}

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0
}

function isProbability(value: unknown): value is number {
  return typeof value === 'number' && value >= 0 && value <= 1
}

function isDistribution(value: unknown, keys: readonly string[]): value is Record<string, number> {
  if (!isRecord(value) || !hasExactly(value, keys)) return false
  const shares = Object.values(value)
  return shares.every(isProbability) && Math.abs(shares.reduce((sum, share) => sum + share, 0) - 1) <= SUM_TOLERANCE
}

function isLegend(value: unknown, levels: readonly string[]): value is Record<string, string> {
  return isRecord(value) && hasExactly(value, levels) && Object.values(value).every((text) => typeof text === 'string')
}
