import { expect, test } from 'vitest'
import { type LabelChoice, labelMark, nextChoice } from './label-choices.ts'

test.each([
  ['all', ['✓ Applied to all', '□ Remove', '✓ Add', '✓ Applied to all']],
  ['some', ['− Mixed', '✓ Add', '□ Remove', '− Mixed']],
  ['none', ['□ Not applied', '✓ Add', '□ Remove', '□ Not applied']],
] as const)('a label that %s of the messages carry goes round', (state, marks) => {
  let choice: LabelChoice
  const shown = marks.map(() => {
    const { symbol, words } = labelMark(state, choice)
    choice = nextChoice(state, choice)
    return `${symbol} ${words}`
  })
  expect(shown).toEqual(marks)
})
