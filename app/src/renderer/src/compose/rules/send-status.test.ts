import { expect, test } from 'vitest'
import { sentLine } from './send-status.ts'

const ana = { name: 'Ana Keller', address: 'ana@kestrel.example' }
const ben = { address: 'ben@kestrel.example' }
const sent = {
  to: [ana],
  cc: [],
  bcc: [],
  sentAt: '2026-03-02T09:42:00.000Z',
  updatedAt: '2026-03-02T10:00:00.000Z',
}

test.each([
  [{}, 'Sent 9:42 AM to Ana Keller'],
  [{ cc: [ben] }, 'Sent 9:42 AM to Ana Keller and 1 other'],
  [{ cc: [ben], bcc: [{ name: 'Cem' }] }, 'Sent 9:42 AM to Ana Keller and 2 others'],
  [{ cc: [{ address: 'ANA@kestrel.example' }], bcc: [ben, {}] }, 'Sent 9:42 AM to Ana Keller and 1 other'],
  [{ to: [ben], sentAt: null }, 'Sent 10:00 AM to ben@kestrel.example'],
  [{ sentAt: 'not a date' }, 'Sent to Ana Keller'],
  [{ to: [] }, 'Sent 9:42 AM'],
])('a sent draft with %j reads "%s"', (change, line) => {
  const shown = sentLine({ ...sent, ...change }, 'en-US', 'UTC')
  expect(shown.replace(/\s/g, ' ')).toBe(line) // the language has its own blank before AM
})
