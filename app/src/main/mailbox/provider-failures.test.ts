/*
 * Each failure is turned into the sentence that the user reads, and compared word for word.
 * `reasonOf` looks for an outage first, then for a refusal, and otherwise takes the failure's own
 * text.
 */
import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import { GmailError } from '@tolvane/gmail/gmail-error.ts'
import { GraphError } from '@tolvane/graph/graph-error.ts'
import { expect, test } from 'vitest'
import { reasonOf } from './provider-failures.ts'

const url = 'https://provider.example/messages/AAMk0'

// The 503 loses its 'Busy.' because `outage` answers before `refusalText` can add the detail. The
// `NotSignedInError` has no cause, so it does not pass for a missing connection.
test.each([
  [new GraphError({ status: 404, url, detail: 'Not found.' }), 'Outlook refused that (error 404): Not found.'],
  [new GraphError({ status: 403, url, detail: '' }), 'Outlook refused that (error 403).'],
  [new GraphError({ status: 503, url, detail: 'Busy.' }), 'Outlook is not available right now (error 503).'],
  [new TypeError('fetch failed'), 'There is no connection to Outlook.'],
  [new NotSignedInError('microsoft'), 'No Microsoft account is connected. Run the first-run setup to sign in.'],
])('%s reads: %s', (failure, sentence) => {
  expect(reasonOf(failure, { provider: 'microsoft' })).toBe(sentence)
})

test('Gmail is called by its name', () => {
  const failure = new GmailError({ status: 400, url, detail: 'Invalid label' })
  expect(reasonOf(failure, { provider: 'google' })).toBe('Gmail refused that (error 400): Invalid label')
})
