import { GmailError } from '@tolvane/gmail/gmail-error.ts'
import { GraphError } from '@tolvane/graph/graph-error.ts'
import { expect, test } from 'vitest'
import { createLocationFailure } from './location-failures.ts'
import { errorStatus } from './provider-failures.ts'

const folder = { noun: 'folder', name: 'Vendors', provider: 'Outlook' } as const
const label = { noun: 'label', name: 'Vendors', provider: 'Gmail' } as const
const graphError = (status: number) => new GraphError({ status, url: '/me/mailFolders', detail: '' })
const gmailError = (status: number) => new GmailError({ status, url: '/labels', detail: '' })

test.each([
  [graphError(409), folder, 'A folder named \u201cVendors\u201d already exists in Outlook.'],
  [gmailError(409), label, 'A label named \u201cVendors\u201d already exists in Gmail.'],
  [
    new Error('Not created.', { cause: gmailError(400) }),
    label,
    'Gmail did not accept \u201cVendors\u201d as a label name. Try a different name.',
  ],
  [graphError(503), folder, 'Outlook is not available right now (error 503).'],
  [gmailError(403), label, null],
  [new TypeError('fetch failed'), folder, 'There is no connection to Outlook.'],
])('%s', (failure, request, sentence) => {
  expect(createLocationFailure(failure, request)).toBe(sentence)
})

test('only a number is a status, and causes that lead in a circle end', () => {
  const circle: { cause?: unknown } = {}
  circle.cause = circle
  expect([{ status: '409' }, circle, '409', null, undefined].map(errorStatus)).toEqual([null, null, null, null, null])
  expect(errorStatus({ status: '409', cause: { cause: { status: 400 } } })).toBe(400)
})
