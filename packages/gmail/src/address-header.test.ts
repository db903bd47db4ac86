import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { addressesIn } from './address-header.ts'

test.each([
  [undefined, []],
  [' , ', []],
  ['bea@x.example', [{ address: 'bea@x.example' }]],
  ['Bea Ortega <Bea@x.example> ', [{ name: 'Bea Ortega', address: 'Bea@x.example' }]],
  [
    '"Ortega, Bea" <bea@x.example>, Cem <cem@x.example>',
    [
      { name: 'Ortega, Bea', address: 'bea@x.example' },
      { name: 'Cem', address: 'cem@x.example' },
    ],
  ],
  [
    'MAILER-DAEMON@x.example (Mail Delivery System), b@x.example ()',
    [{ name: 'Mail Delivery System', address: 'MAILER-DAEMON@x.example' }, { address: 'b@x.example' }],
  ],
  ['undisclosed-recipients:;', [{ name: 'undisclosed-recipients:;' }]],
  ['<bea@x.example>', [{ address: 'bea@x.example' }]],
  ['" " < bea@x.example >', [{ address: 'bea@x.example' }]],
  ['<a,b@x.example>, c@x.example', [{ address: 'a,b@x.example' }, { address: 'c@x.example' }]],
  ['"A > B" <ab@x.example>', [{ name: 'A > B', address: 'ab@x.example' }]],
  ['Bea (home) <<bea@x.example>', [{ name: 'Bea (home) <', address: 'bea@x.example' }]],
  // A backslash does not escape the quote, so the comma behind it separates.
  ['"Bea \\" O, rtega <bea@x.example>', [{ name: '"Bea \\" O' }, { name: 'rtega', address: 'bea@x.example' }]],
  // A quote that is never closed takes in the rest.
  ['"Bea <bea@x.example>, c@x.example', [{ address: '"Bea <bea@x.example>, c@x.example' }]],
])('%s', (header, addresses) => {
  expect(addressesIn(header)).toEqual(addresses)
})

test('a header of any length is read in one go', () => {
  for (const character of ['<', '"', ',', ' ', '<a'])
    expect(
      threadMs(() => addressesIn(character.repeat(300_000))),
      character,
    ).toBeLessThan(5000)
})
