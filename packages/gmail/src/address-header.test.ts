/*
 * Checks that an address header turns into the exact list of names and addresses, and that a very
 * long header takes no undue time. The table feeds single headers through the whole path of
 * splitting, group removal, name joining and parsing. The last test feeds long runs of one piece
 * through the same path.
 */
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
  ['undisclosed-recipients:;, Bea <bea@x.example>', [{ name: 'Bea', address: 'bea@x.example' }]],
  ['Undisclosed recipients: ;', []],
  [
    'Team: bea@x.example, Cem <cem@x.example>;, "Sales: Kestrel" <sales@x.example>, "Board, old": dora@x.example;',
    [
      { address: 'bea@x.example' },
      { name: 'Cem', address: 'cem@x.example' },
      { name: 'Sales: Kestrel', address: 'sales@x.example' },
      { address: 'dora@x.example' },
    ],
  ],
  ['Sales: Kestrel <sales@x.example>', [{ name: 'Sales: Kestrel', address: 'sales@x.example' }]],
  [
    'cem@x.example, Ortega, Bea, Dr. <bea@x.example>, Sales @ Kestrel, Inc. <sales@x.example>',
    [
      { address: 'cem@x.example' },
      { name: 'Ortega, Bea, Dr.', address: 'bea@x.example' },
      { name: 'Sales @ Kestrel, Inc.', address: 'sales@x.example' },
    ],
  ],
  ['Bea, cem@x.example, Dora', [{ name: 'Bea' }, { address: 'cem@x.example' }, { name: 'Dora' }]],
  ['<bea@x.example>', [{ address: 'bea@x.example' }]],
  ['" " < bea@x.example >', [{ address: 'bea@x.example' }]],
  ['<a,b@x.example>, c@x.example', [{ address: 'a,b@x.example' }, { address: 'c@x.example' }]],
  ['"A > B" <ab@x.example>', [{ name: 'A > B', address: 'ab@x.example' }]],
  ['Bea (home) <<bea@x.example>', [{ name: 'Bea (home) <', address: 'bea@x.example' }]],
  ['"Bea \\" O, rtega <bea@x.example>', [{ name: '"Bea \\" O, rtega', address: 'bea@x.example' }]],
  // A quote that is never closed takes in the rest.
  ['"Bea <bea@x.example>, c@x.example', [{ address: '"Bea <bea@x.example>, c@x.example' }]],
])('%s', (header, addresses) => {
  // toEqual passes over properties that are undefined, so a row may leave out name where the
  // parser returns it as undefined.
  expect(addressesIn(header)).toEqual(addresses)
})

// The semicolon at the end makes the group pattern run as well, so its backtracking is measured
// too. Work that grew with the square of 300,000 pieces would go far past the limit.
test('a header of any length is read in one go', () => {
  for (const piece of ['<', '"', ',', ' ', '<a', 'a,', 'a@', ': '])
    expect(
      threadMs(() => addressesIn(`${piece.repeat(300_000)}a <a@x.example>, b@x.example;`)),
      piece,
    ).toBeLessThan(5000)
})
