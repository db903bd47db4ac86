import { expect, test } from 'vitest'
import { type JevQuestions, validateJevResult } from './jev-answers.ts'
import { SchemaViolationError } from './provider-errors.ts'

const questions = {
  reply: { type: 'noul', instructions: 'Is a reply due?' },
  kind: { type: 'choice', instructions: 'Which kind?', criteria: { bill: 'A bill', news: 'News' } },
  urgency: { type: 'score', instructions: 'How urgent?', criteria: ['Never', 'Soon', 'Now'] },
} as const satisfies JevQuestions

const reply = { type: 'noul', noul: 0.25 }
const kind = { type: 'choice', choice: 'bill', probabilities: { bill: 0.7, news: 0.3 }, confidence: 0.7 }
const urgency = {
  type: 'score',
  score: 1.7,
  probabilities: { 0: 0.1, 1: 0.1, 2: 0.8 },
  confidence: 0.8,
  legend: { 0: 'Never', 1: 'Soon', 2: 'Now' },
}
const usage = { input_tokens: 120, output_tokens: 3 }
const answers = { urgency, kind, reply }

test('only the named fields of a sound body survive, in the order of the questions', () => {
  const body = { model: 'jev-1.13.0', answers: { ...answers, reply: { ...reply, note: 'x' } }, usage, note: 'x' }
  const result = validateJevResult(body, questions)
  expect(result).toEqual({
    model: 'jev-1.13.0',
    answers: { reply, kind, urgency },
    usage: { inputTokens: 120, outputTokens: 3, cacheReadTokens: 0, cacheWriteTokens: 0 },
  })
  expect(Object.keys(result.answers)).toEqual(['reply', 'kind', 'urgency'])
})

const body = (changes: object) => ({ model: 'jev-1.13.0', answers, usage, ...changes })
const answered = (changes: object) => body({ answers: { ...answers, ...changes } })

test.each([
  ['a sum of 1.0009', answered({ kind: { ...kind, probabilities: { bill: 0.7009, news: 0.3 } } })],
  ['a score 0.005 beside its levels', answered({ urgency: { ...urgency, score: 1.705 } })],
  [
    'a choice that is as good as the best',
    answered({ kind: { ...kind, probabilities: { bill: 0.4996, news: 0.5004 } } }),
  ],
])('%s passes', (_, sound) => {
  expect(() => validateJevResult(sound, questions)).not.toThrow()
})

test.each([
  ['a list', [body({})]],
  ['an empty model', body({ model: '' })],
  ['an answer too many', answered({ extra: reply })],
  ['a missing answer', body({ answers: { reply, kind } })],
  ['an answer to another question', body({ answers: { reply, kind, other: urgency } })],
  ['an answer of another type', answered({ reply: { ...reply, type: 'score' } })],
  ['a probability above 1', answered({ reply: { ...reply, noul: 1.01 } })],
  ['a sum of 1.002', answered({ kind: { ...kind, probabilities: { bill: 0.702, news: 0.3 } } })],
  ['a choice that is not the best', answered({ kind: { ...kind, choice: 'news' } })],
  ['an unknown choice', answered({ kind: { ...kind, choice: 'toString' } })],
  ['a distribution over other options', answered({ kind: { ...kind, probabilities: { bill: 0.7, spam: 0.3 } } })],
  ['a score 0.02 beside its levels', answered({ urgency: { ...urgency, score: 1.72 } })],
  ['a score that is no number', answered({ urgency: { ...urgency, score: '1.7' } })],
  ['a legend without a level', answered({ urgency: { ...urgency, legend: { 0: 'Never', 1: 'Soon' } } })],
  ['half a token', body({ usage: { ...usage, input_tokens: 12.5 } })],
  ['a token less than none', body({ usage: { ...usage, output_tokens: -1 } })],
])('%s is refused', (_, broken) => {
  expect(() => validateJevResult(broken, questions)).toThrow(SchemaViolationError)
})
