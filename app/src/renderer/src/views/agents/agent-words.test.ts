/*
 * Pins down the short texts about an agent at the points where they switch: no verdict, fewer than
 * five, five and more, and the order in which a card picks its summary. The functions are called
 * directly with plain values, without rendering.
 */
import { expect, test } from 'vitest'
import type { AgentStats } from '#shared/views/agents.ts'
import { AGENT_PRESENTATION } from './agent-presentation.ts'
import { agentCardSummary, agentStateLabel, agreementHeadline, agreementNote } from './agent-words.ts'

test.each([
  [null, 0, '—', 'No feedback yet'],
  [0, 1, '0/1', 'Too few verdicts to rate'],
  [0.5, 4, '2/4', 'Too few verdicts to rate'],
  [0.8, 5, '80%', '5 judged in 30 days'],
  [0.92, 25, '92%', '25 judged in 30 days'],
])('an agreement of %s in %i verdicts reads “%s”', (agreementRate, judged, headline, note) => {
  expect([agreementHeadline({ agreementRate, judged }), agreementNote({ agreementRate, judged })]).toEqual([
    headline,
    note,
  ])
})

// The count of good verdicts is won back from a fraction: 1/3 times 3 has to read as 1 again, not
// as 0.
test('a tally of few verdicts is never off by a rounding', () => {
  for (const judged of [1, 2, 3, 4]) {
    for (let good = 0; good <= judged; good++) {
      expect(agreementHeadline({ agreementRate: good / judged, judged })).toBe(`${good}/${judged}`)
    }
  }
})

test('an agent that is turned off doesn’t run automatically', () => {
  // All four combinations, with the enabled ones first.
  const labels = [true, false].flatMap((enabled) =>
    [true, false].map((runsAutomatically) => agentStateLabel({ enabled, runsAutomatically })),
  )
  expect(labels).toEqual(['Automatic', 'Manual', 'Off', 'Off'])
})

// The second row has both a queue and work done today, which shows that the queue wins.
test.each<[Partial<AgentStats> | undefined, string | RegExp]>([
  [undefined, 'Loading activity…'],
  [{ outstanding: 12, processedToday: 4 }, '12 waiting to be reviewed'],
  [{ processedToday: 4, lastActiveAt: '2026-01-01T08:00:00.000Z' }, '4 reviewed today'],
  [{ lastActiveAt: '2026-01-01T08:00:00.000Z' }, /^Last active \S/],
  [{}, 'Not run yet'],
])('the card of an agent with %j says the first thing that matters', (more, summary) => {
  // Undefined stays undefined here, as it stands for figures that are still loading.
  const figures = more && ({ outstanding: 0, processedToday: 0, ...more } as AgentStats)
  expect(agentCardSummary(figures, AGENT_PRESENTATION.reviewer)).toMatch(summary)
})
