import { expect, test } from 'vitest'
import { isTypingTarget, ownsItsKeys, triageKeyAction } from './triage-keys.ts'

const HERE = { typing: false, modified: false }

test.each([
  ['j', { kind: 'move', delta: 1 }],
  ['J', { kind: 'move', delta: 1 }],
  ['ArrowUp', { kind: 'move', delta: -1 }],
  ['Enter', { kind: 'toggleReader' }],
  ['G', { kind: 'good' }],
  ['c', { kind: 'chat' }],
  ['z', undefined],
  ['Tab', undefined],
  [' ', undefined],
])('%s means %j', (key, intent) => {
  expect(triageKeyAction(key, HERE)).toEqual(intent)
  expect(triageKeyAction(key, { ...HERE, typing: true })).toBeUndefined()
  expect(triageKeyAction(key, { ...HERE, modified: true })).toBeUndefined()
})

test.each([
  ['<input type="checkbox">', true, false],
  ['<textarea></textarea>', true, false],
  ['<div contenteditable></div>', true, false],
  ['<div contenteditable="false"></div>', false, false],
  ['<button></button>', false, true],
  ['<a href="#"></a>', false, true],
  ['<div></div>', false, false],
])('%s takes text: %s, and its own keys: %s', (html, typing, owns) => {
  document.body.innerHTML = html
  const element = document.body.firstElementChild
  expect([isTypingTarget(element), ownsItsKeys(element)]).toEqual([typing, owns])
  expect([isTypingTarget(window), ownsItsKeys(null)]).toEqual([false, false])
})
