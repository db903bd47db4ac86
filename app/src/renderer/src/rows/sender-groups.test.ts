import { expect, test } from 'vitest'
import type { MailListItem } from '#shared/views/mail.ts'
import { domainOf, groupBySender, initialsOf, senderKey } from './sender-groups.ts'

const mail = (given: Partial<MailListItem>) =>
  ({
    threadId: 't',
    receivedAt: '2026-08-02T08:00:00Z',
    tracked: false,
    threadStatus: 'active',
    ...given,
  }) as MailListItem

test('a sender is known by the address, whatever the name', () => {
  expect(senderKey(mail({ fromName: 'Ana', fromAddress: ' Ana@Kestrel.example' }))).toBe('ana@kestrel.example')
  expect(senderKey(mail({ fromName: ' Ana Keller ', fromAddress: ' ' }))).toBe('ana keller')
  expect(senderKey(mail({}))).toBe('(unknown)')
})

test.each([
  ['Ana Keller', 'AK'],
  ['"Keller, Ana" <x>', 'KA'],
  ['Brackwell', 'BR'],
  ['Ana Maria Keller', 'AM'],
  ['ana@kestrel.example', 'AK'],
  ['Ö', 'Ö'],
  ['𝒜lpha', '𝒜L'],
  ['', '??'],
  ['—', '??'],
])('the tile of %s says %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials)
})

test.each([
  ['Ana@Kestrel.Example ', 'kestrel.example'],
  ['"a@b"@kestrel.example', 'kestrel.example'],
  ['ana@', undefined],
  ['ana', undefined],
  [undefined, undefined],
])('the domain of %s is %s', (address, domain) => {
  expect(domainOf(address)).toBe(domain)
})

test('groups stand by their newest message, and count threads', () => {
  const rows = [
    mail({ threadId: 'a', fromName: 'Ana', fromAddress: 'ana@kestrel.example' }),
    mail({ threadId: 'a', fromAddress: 'ANA@kestrel.example', receivedAt: '2026-08-01T08:00:00Z' }),
    mail({ threadId: 'b', fromAddress: 'ana@kestrel.example', tracked: true, threadStatus: 'awaiting_me' }),
    mail({ threadId: 'c', fromName: 'Bo', fromAddress: 'bo@tolvane.example', receivedAt: '2026-08-18T08:00:00Z' }),
  ]
  const groups = groupBySender(rows)
  expect(groups.map(({ name, messages }) => [name, messages.length])).toEqual([
    ['Bo', 1],
    ['Ana', 3],
  ])
  expect(groups[1]).toMatchObject({ domain: 'kestrel.example', threads: 2, awaiting: 1, untracked: 1 })
  expect(groupBySender([])).toEqual([])
})
