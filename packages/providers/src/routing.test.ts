import { expect, test } from 'vitest'
import { parseRouting } from './routing.ts'

test.each([
  [
    { review: 'api', brief: 'claude-cli' },
    { review: 'api', brief: 'claude-cli' },
  ],
  [{ review: 'API', reviews: 'api', sort: 3, task: ['api'], chat: 'api' }, { chat: 'api' }],
  [['api'], {}],
  [null, {}],
  ['api', {}],
])('%j routes %j', (content, routing) => {
  expect(parseRouting(content)).toEqual(routing)
})
