/*
 * Pins down how typed recipients are cleaned, judged and read back from storage. Cleaning refuses
 * nothing, so half an address survives it. Judging returns the entries that fail, as trimmed text,
 * and an empty list means that mail can reach them all.
 */
import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { invalidAddresses, normaliseAddresses, parseComposeAddresses } from './compose-addresses.ts'

test('recipients are kept once each, as first typed', () => {
  const typed = [
    { name: ' Ana ', address: ' Ana@example.com ' },
    { name: 'Someone else', address: 'ana@EXAMPLE.com' },
    { name: 'Ana' },
    { name: ' ANA' },
    { name: '  ', address: '' },
    { address: 'half an addr' },
  ]
  // Addresses and bare names are compared apart, without regard to case: the second entry repeats
  // the first by address and " ANA" repeats "Ana", yet the bare "Ana" stays beside Ana's address.
  expect(normaliseAddresses(typed)).toEqual([
    { name: 'Ana', address: 'Ana@example.com' },
    { name: 'Ana' },
    { address: 'half an addr' },
  ])
})

test.each([
  'ana@example.com',
  'ana+offers@mail.example.com',
  'žana@bücher.example',
  'ana@xn--bcher-kva.example',
  'ana@example..com',
  'ana@example.com.',
  'ana\u200b@example.com',
])('mail can reach %s', (address) => {
  expect(invalidAddresses([{ address }])).toEqual([])
})

test.each([
  'ana',
  'ana@example',
  'ana@.example',
  'ana@example.',
  '@example.com',
  'ana@@example.com',
  'ana b@example.com',
  'ana\u00a0b@example.com',
  'mailto:ana@example.com',
  '"ana"@example.com',
  'ana(home)@example.com',
  '<ana@example.com',
  'ana@example.com, ben@example.com',
])('mail cannot reach %s', (address) => {
  expect(invalidAddresses([{ name: 'Ana', address: ` ${address} ` }])).toEqual([address])
})

test('a name alone is undeliverable, and an entry without anything is no recipient', () => {
  expect(invalidAddresses([{ name: 'Ana', address: ' ' }, { name: ' ' }])).toEqual(['Ana (no address)'])
})

test('a very long text is judged at once', () => {
  // The domain may not begin with a dot, so the pattern gives up at the first one. A pattern that
  // tried each dot as the divider could scan the rest 200,000 times.
  const address = `a@${'.'.repeat(200_000)}<`
  expect(threadMs(() => expect(invalidAddresses([{ address }])).toHaveLength(1))).toBeLessThan(5000)
})

test('a damaged list of recipients costs the recipients only', () => {
  expect(parseComposeAddresses('[{"address":"ana@exa')).toEqual([])
  expect(parseComposeAddresses('{"address":"ana@example.com"}')).toEqual([])
  expect(parseComposeAddresses('[null, "ben", {"name":7,"address":" ana@example.com "}]')).toEqual([
    { address: 'ana@example.com' },
  ])
})
