import { expect, test } from 'vitest'
import { loggableError } from './failure-text.ts'

test('the log gets the place of an error, and never its words', () => {
  const error = new TypeError('Dear Ana,\n    at noon we meet')
  expect(loggableError(error)).toMatch(/^TypeError\n\s+at .*failure-text\.test\.ts/)
  expect(loggableError(error)).not.toMatch(/noon|Dear/)
  error.message = 'Changed afterwards'
  expect(loggableError(error)).toBe('TypeError')
  expect(loggableError('Dear Ana')).toBe('string')
})
