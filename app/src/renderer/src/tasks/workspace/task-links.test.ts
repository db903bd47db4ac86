/*
 * Checks which parts of a text `taskLinks` accepts as web links, and how `taskLinkLabel` shortens
 * one.
 */
import { expect, test } from 'vitest'
import { taskLinkLabel, taskLinks } from './task-links.ts'

test.each([
  [
    'See https://a.example/x, then https://b.example. Again: https://a.example/x',
    ['https://a.example/x', 'https://b.example'],
  ],
  ['(HTTP://a.example/?q=1!?) <https://b.example/"c">', ['HTTP://a.example/?q=1', 'https://b.example/']],
  ['mailto:ana@a.example ftp://a.example a.example https://. https://[a', []],
])('the links in %s', (text, links) => {
  expect(taskLinks(text)).toEqual(links)
})

// The last two rows straddle the limit of 46: `a.example/` is 10 characters, so 36 more still fit,
// while 37 more are cut to 43 and an ellipsis.
test.each([
  ['https://a.example:8080/', 'a.example'],
  ['https://a.example/x/?q=1#y', 'a.example/x'],
  [`https://a.example/${'x'.repeat(36)}`, `a.example/${'x'.repeat(36)}`],
  [`https://a.example/${'x'.repeat(37)}`, `a.example/${'x'.repeat(33)}…`],
])('%s reads %s', (link, label) => {
  expect(taskLinkLabel(link)).toBe(label)
})
