import { expect, test, vi } from 'vitest'
import { runRowActionsSequentially } from './run-row-actions.ts'

const PREFIX = "Error invoking remote method 'tolvane:complete-thread': Error: "

/** What the rows answer, in turn: an entry of the journal, nothing, or a failure. */
function run(...answers: (string | null | Error)[]) {
  const what = vi.fn(async (id: string) => {
    const answer = answers[Number(id)] ?? null
    if (answer instanceof Error) throw answer
    return answer
  })
  const ids = answers.map((_answer, place) => String(place))
  return { what, outcome: runRowActionsSequentially(ids, what, (count) => `${count} closed.`) }
}

test.each([
  ['some changes', ['a', null, 'b', 'c', null], 'success', '3 closed.'],
  ['no change', [null, null], 'neutral', 'Already the case — nothing changed'],
  ['no row', [], 'neutral', 'Already the case — nothing changed'],
  ['a failure at once', [new Error(`${PREFIX}Store became unavailable`), 'b'], 'error', 'Store became unavailable'],
  [
    'a failure after changes',
    ['a', null, new Error(`${PREFIX}Store became unavailable`), 'd'],
    'error',
    'Store became unavailable. 2 of 4 completed; successful changes can be undone.',
  ],
  ['a failure after none', [null, null, new Error('Write failed.')], 'error', 'Write failed. 2 of 3 completed.'],
  [
    'a failure without words',
    ['a', new Error(PREFIX)],
    'error',
    'Something went wrong. Try again. 1 of 2 completed; successful changes can be undone.',
  ],
])('what is said after %s', async (_case, answers, state, text) => {
  expect(await run(...answers).outcome).toMatchObject({ state, text })
})

test('a failure leaves it and all behind it for another try', async () => {
  const { what, outcome } = run('a', null, new Error('No.'), 'd')
  expect(await outcome).toMatchObject({
    completedTargetIds: ['0', '1'],
    remainingTargetIds: ['2', '3'],
    undo: ['a'],
  })
  expect(what).toHaveBeenCalledTimes(3)
})
