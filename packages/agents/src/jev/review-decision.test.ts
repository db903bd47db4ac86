/*
 * Checks how reviewDecision turns one set of answers into a judgement or into the name of a
 * fallback. The helper fills in the answers for plain bulk mail, so a table row states just what
 * differs, and it reduces the outcome to the fallback or to the few fields under test. Many rows
 * sit right at the edge of a limit.
 */
import type { JevAnswer } from '@tolvane/providers/jev-answers.ts'
import { JEV_MODEL } from '@tolvane/providers/jev-client.ts'
import { NO_USAGE } from '@tolvane/providers/provider.ts'
import { expect, test } from 'vitest'
import { thresholdFor } from './jev-questions.ts'
import { reviewDecision } from './review-decision.ts'

interface Sure {
  readonly category?: string
  /** The probability of each urgency level, the lowest first. */
  readonly levels?: readonly number[]
  readonly confidence?: number
  readonly safety?: number
  readonly deadline?: number
  readonly notification?: number
}

/** What comes of mail that the service takes for bulk, but for the differences. */
function decided({
  category = 'untracked',
  levels = [1],
  confidence = 0.9,
  safety = 0,
  deadline = 0,
  notification = 0,
}: Sure) {
  // Urgency keeps a confidence of 0.95, so in these rows the category's confidence is the lower
  // one and decides.
  const answers: Record<string, JevAnswer> = {
    category: { type: 'choice', choice: category, probabilities: {}, confidence },
    urgency: {
      type: 'score',
      score: 0,
      probabilities: Object.fromEntries(levels.entries()),
      confidence: 0.95,
      legend: {},
    },
    safety: { type: 'noul', noul: safety },
    deadline: { type: 'noul', noul: deadline },
    notification_0: { type: 'noul', noul: notification },
  }
  const result = { model: JEV_MODEL, answers, usage: NO_USAGE, durationMs: 1 }
  // There is one rule, so notification_0 is the one notification answer that is read. The
  // threshold comes to 0.8, which is why 0.8 passes and 0.79 does not.
  const decision = reviewDecision(result, [{ id: 'r-1', text: 'Ladders' }], thresholdFor(0.7))
  if ('fallback' in decision) return decision.fallback
  const { urgency_score, safety: isSafety, matched_notification_rule_ids: matched } = decision.value
  return { score: urgency_score, isSafety, matched, explain: decision.enrich }
}

const DECIDED = { score: 0, isSafety: false, matched: [], explain: false }
/**
 * Puts the whole probability on one of eight levels, so the score is that level's anchor: level 3
 * gives 55, level 4 gives 72.
 */
const ON_LEVEL = (level: number) => Object.assign(Array(8).fill(0), { [level]: 1 })

// Half on level 0 and half on level 2 give 0.5 × 30 = 15. With 0.97 on level 2 the sum is 29.1,
// rounded to 29, just under the 30 that contradicts untracked.
test.each<[Sure, object | string]>([
  [{}, DECIDED],
  [
    { confidence: 0.8, safety: 0.1, notification: 0.9 },
    { ...DECIDED, matched: ['r-1'] },
  ],
  [{ confidence: 0.79 }, 'uncertain'],
  [{ safety: 0.11 }, 'uncertain'],
  [{ deadline: 0.89 }, 'uncertain'],
  [{ notification: 0.5 }, 'notification_uncertain'],
  [{ levels: [0.5, 0, 0.5] }, { ...DECIDED, score: 15 }],
  [{ levels: [0, 0, 1] }, 'contradictory'],
  [{ levels: [0.03, 0, 0.97] }, { ...DECIDED, score: 29 }],
  [{ deadline: 0.9 }, 'contradictory'],
  [
    { category: 'fyi', levels: [0, 0, 1] },
    { ...DECIDED, score: 30 },
  ],
  [
    { category: 'fyi', levels: [0, 0, 1], deadline: 0.95 },
    { ...DECIDED, score: 30, explain: true },
  ],
  [{ category: 'fyi', levels: ON_LEVEL(3) }, 'contradictory'],
  [
    { category: 'waiting', levels: [0, 1] },
    { ...DECIDED, score: 12, explain: true },
  ],
  [{ category: 'needs_reply', levels: [0, 0, 1], safety: 0.9 }, 'contradictory'],
  [
    { category: 'needs_reply', levels: ON_LEVEL(4), safety: 0.9 },
    { ...DECIDED, score: 72, isSafety: true, explain: true },
  ],
  [{ category: 'unheard of' }, 'invalid_response'],
])('answers that say %j come to %j', (answers, expected) => {
  expect(decided(answers)).toEqual(expected)
})

test('a stricter agent asks more of the service, a looser one no less', () => {
  expect([0.5, 0.7, 0.9].map(thresholdFor)).toEqual([0.8, 0.8, 0.9])
})
