import { expect, test } from 'vitest'
import { promptText, withoutHiddenSigns } from './cli-prompt.ts'

const SIGN = '\u2060'

test.each([
  ['Use $payroll now', `Use $${SIGN}payroll now`],
  ['($$2-fast_track)US$Rates', `($$${SIGN}2-fast_track)US$${SIGN}Rates`],
  ['See [$1](/home/ana/SKILL.md)', `See [$${SIGN}1](/home/ana/SKILL.md)`],
  ['Pay $4,200, $-5 or 7 $ a day', 'Pay $4,200, $-5 or 7 $ a day'],
])('to Codex, %j names no skill', (content, expected) => {
  const request = { system: '', messages: [{ role: 'user', content }] } as const
  expect(promptText(request, { readsNamedSkills: true })).toBe(expected)
  expect(promptText(request, {})).toBe(content)
  expect(withoutHiddenSigns(expected)).toBe(content)
})

test('an answer loses the signs also where its JSON writes them out', () => {
  expect(withoutHiddenSigns(String.raw`{"reply":"$\u2060payroll and $\\u2060"}`)).toBe(
    String.raw`{"reply":"$payroll and $\\u2060"}`,
  )
})
