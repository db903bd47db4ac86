import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Conversation } from './conversation.ts'
import { queuedLabel, readQueuedQuestions, writeQueuedQuestions } from './queued-questions.ts'

const KEY = 'tolvane-chat-queue:focused'

beforeEach(() => localStorage.clear())
afterEach(() => void vi.unstubAllGlobals())

test.each([
  ['what is no JSON', '[{"id":1', []],
  ['an object', '{"id":1,"body":"One?"}', []],
  ['questions that are none', '[null,7,[],{"id":"1","body":"One?"},{"id":1}]', []],
  ['a question without threads', '[{"id":1,"body":"One?","more":true}]', [{ id: 1, body: 'One?', refs: [] }]],
  [
    'a thread without a subject',
    '[{"id":1,"body":"One?","refs":[{"threadId":"a"},{"threadId":"b","subject":"B","more":1}]}]',
    [{ id: 1, body: 'One?', refs: [{ threadId: 'b', subject: 'B' }] }],
  ],
])('of %s only what can be used is read, and stored again', (_, stored, questions) => {
  localStorage.setItem(KEY, stored)
  new Conversation({ threadId: null })
  expect(localStorage.getItem(KEY)).toBe(questions.length > 0 ? JSON.stringify(questions) : null)
})

test('of 600 questions the first 500 are read', () => {
  writeQueuedQuestions(
    KEY,
    Array.from({ length: 600 }, (_, id) => ({ id, body: 'So?', refs: [] })),
  )
  expect(readQueuedQuestions(KEY).at(-1)?.id).toBe(499)
})

test('a window without storage keeps its questions to itself', () => {
  vi.stubGlobal('localStorage', undefined)
  writeQueuedQuestions(KEY, [{ id: 1, body: 'One?', refs: [] }])
  expect(readQueuedQuestions(KEY)).toEqual([])
})

test('a queued question is named in one line', () => {
  expect(queuedLabel('First line\n\nsecond line', 20)).toBe('First line second l…')
  expect(queuedLabel(' Short ')).toBe('Short')
})
