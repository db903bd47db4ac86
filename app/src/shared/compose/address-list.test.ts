import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { formatAddressList, invalidEntries, parseAddressList } from './address-list.ts'

const ana = { name: 'Ana Keller', address: 'ana@example.com' }
const ben = { address: 'ben@example.com' }
const cem = { name: 'Cem', address: 'cem@example.com' }

test.each([
  ['  ', []],
  [' ; , \n', []],
  ['""', []],
  ['\u200b ', []],
  [' ana@example.com ;ben@example.com, ,', [{ address: 'ana@example.com' }, ben]],
  ['Ana Keller <ana@example.com>\r\nben@example.com', [ana, ben]],
  ['ana@example.com ben@example.com', [{ address: 'ana@example.com' }, ben]],
  ['ana@example.com, Ana <ANA@example.com>', [{ address: 'ana@example.com' }]],
  [
    '"Keller, Ana \\"AK\\"" <ana@example.com>; ben@example.com',
    [{ name: 'Keller, Ana "AK"', address: ana.address }, ben],
  ],
  ['Ana Keller <\u200bana@exam\u2060ple.com> (home)', [ana]],
  ['\u202aana@example.com\u202c; ben@exam\u00adple.com\u200e', [{ address: 'ana@example.com' }, ben]],
  ["'ana@example.com'; \"'ben@example.com'\" <ben@example.com>", [{ address: 'ana@example.com' }, ben]],
  [
    "Sean O'Neil <o'neil@example.com>; 'd'arcy@example.com'",
    [{ name: "Sean O'Neil", address: "o'neil@example.com" }, { address: "d'arcy@example.com" }],
  ],
  ['Ana Keller <>', [{ name: 'Ana Keller', address: '' }]],
  // A list from Outlook.
  [
    'Keller, Ana <ana@example.com>; Ober, Ben <ben@example.com>',
    [
      { name: 'Keller, Ana', address: 'ana@example.com' },
      { name: 'Ober, Ben', address: 'ben@example.com' },
    ],
  ],
  ['Keller, Ana <ana@example.com>;', [{ name: 'Keller, Ana', address: 'ana@example.com' }]],
  ['Keller, Ana <ana@example.com>', [{ address: 'Keller' }, { name: 'Ana', address: 'ana@example.com' }]],
  ['Keller; Ana <ana@example.com>', [{ address: 'Keller' }, { name: 'Ana', address: 'ana@example.com' }]],
])('%j reads as its recipients', (text, entries) => {
  expect(parseAddressList(text)).toEqual(entries)
})

test.each([
  'Ana <ana@example.com> ben@example.com',
  'ben@example.com Ana <ana@example.com>',
  '"Ana <ana@example.com>, ben@example.com',
  'Ana <ana@example.com> (home) (work)',
  'Ana <ana@example.com; ben@example.com>',
])('no recipient hides in %j', (text) => {
  expect(invalidEntries(text)).toEqual([text])
  let field = text
  for (let cycle = 0; cycle < 3; cycle++) field = formatAddressList(parseAddressList(field))
  expect(field).toBe(text)
})

test('what Send would refuse is named as it was typed, once', () => {
  const typed = 'ana@example.com, ben@, "Ober, Cem" <cem>, Dee <>, BEN@'
  expect(invalidEntries(typed)).toEqual(['ben@', '"Ober, Cem" <cem>', 'Dee <>'])
})

test.each([
  [[ana, ben], 'Ana Keller <ana@example.com>, ben@example.com'],
  [[{ name: 'ANA@example.com', address: 'ana@example.com' }], 'ana@example.com'],
  [[{ name: ' ' }, {}], ''],
  [[{ name: 'Ana' }], 'Ana'],
])('%j is written as %j', (entries, text) => {
  expect(formatAddressList(entries)).toBe(text)
})

test.each([
  { name: 'Keller, Ana', address: 'ana@example.com' },
  { name: 'Ana "AK" Keller', address: 'ana@example.com' },
  { name: 'Keller, Ana "AK"', address: 'ana@example.com' },
  { name: 'Screens 24"', address: 'shop@example.com' },
  { name: 'ana@example.com via Docs', address: 'share@docs.example' },
  { name: 'Sales, EMEA\\', address: 'sales@example.com' },
  { address: 'Keller' },
  { address: 'files\\ana' },
  { address: 'ana@example.com;home' },
])('%j stays one recipient, whatever is typed behind it', (entry) => {
  const field = formatAddressList([entry, cem])
  expect(parseAddressList(`${field}; ben@example.com`)).toEqual([entry, cem, ben])
})

test('a very long field is read at once', () => {
  for (const unit of ['\\"', '"\\"', '<', 'a,', '(', '" ']) {
    const field = `"${unit.repeat(100_000)}<a@example.com>`
    expect(
      threadMs(() => parseAddressList(field)),
      unit,
    ).toBeLessThan(5000)
  }
})
