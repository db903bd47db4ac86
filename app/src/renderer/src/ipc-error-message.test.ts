/*
 * Checks how `ipcErrorMessage` turns whatever was thrown into one sentence: the bridge's prefix
 * goes, spaces around it go, and a fallback stands in when nothing is left.
 */
import { expect, test } from 'vitest'
import { ipcErrorMessage } from './ipc-error-message.ts'

const PREFIX = "Error invoking remote method 'tolvane:undo-action': "

// `Http2Error` stays because the pattern takes only letters before `Error`; the prefix after `Not
// sent.` stays because the pattern holds only at the start.
test.each([
  [new Error(`${PREFIX}Error: This draft was already sent.`), 'This draft was already sent.'],
  [new Error(`${PREFIX}Error: TypeError: Something broke`), 'Something broke'],
  [new Error(`${PREFIX}TypeError [ERR_INVALID_ARG_TYPE]: It must be a text`), 'It must be a text'],
  [new Error(`${PREFIX}Http2Error: refused`), 'Http2Error: refused'],
  [new Error(`Not sent. ${PREFIX}`), `Not sent. ${PREFIX}`.trim()],
  [{ message: ' Offline. Try again shortly. ' }, 'Offline. Try again shortly.'],
  ['offline', 'offline'],
  [new Error(`${PREFIX}Error: `), 'Something went wrong. Try again.'],
  [Object.create(null), 'Something went wrong. Try again.'],
])('%s reads as “%s”', (error, sentence) => {
  expect(ipcErrorMessage(error)).toBe(sentence)
})
