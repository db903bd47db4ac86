import { expect, test } from 'vitest'
import { extractJson } from './extract-json.ts'

test.each([
  ['an object alone', ' {"a":{"b":1}}\n', '{"a":{"b":1}}'],
  ['a fence between sentences', 'Here you are:\n```json\n{"a":{"b":1}}\n```\nAnything {else}?', '{"a":{"b":1}}'],
  ['a fence without its language', '```\n{"a":1}```', '{"a":1}'],
  ['prose without a fence', 'The answer is {"a":1}. Good luck!', '{"a":1}'],
  ['an object whose text quotes code', '{"body":"Run ```npm test``` first"}', '{"body":"Run ```npm test``` first"}'],
  ['the same after a sentence', 'Here:\n{"body":"Run ```npm test```"}', '{"body":"Run ```npm test```"}'],
  ['the same in a fence', 'Here:\n```json\n{"body":"Run ```x```"}\n```', '{"body":"Run ```x```"}'],
  ['a sentence with braces before it', 'For {thread} 1: {"a":1}', '{"a":1}'],
  ['no object', '  I cannot help.  ', 'I cannot help.'],
  ['braces the wrong way round', 'a } b { c', 'a } b { c'],
])('%s', (_, text, json) => {
  expect(extractJson(text)).toBe(json)
})
