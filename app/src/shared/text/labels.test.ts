import { expect, test } from 'vitest'
import { mailboxLinkLabel, providerConsole, providerLabel } from './mailbox-labels.ts'
import { recipientLabel, senderLabel } from './people-labels.ts'

test('a mailbox without a provider is an Outlook one', () => {
  expect([providerLabel('google'), providerLabel('microsoft'), providerLabel()]).toEqual([
    'Gmail',
    'Outlook',
    'Outlook',
  ])
  expect([providerConsole('google'), providerConsole(null)]).toEqual(['Google Cloud project', 'Entra app registration'])
})

test.each([
  ['https://outlook.office365.com/owa/?ItemID=1', 'Open in Outlook'],
  ['https://outlook.live.com/mail/0/', 'Open in Outlook'],
  ['HTTPS://MAIL.GOOGLE.COM/mail/u/0/#all/1', 'Open in Gmail'],
  ['https://mail.google.com.example/', 'Open in your mailbox'],
  ['https://mail.google.com:8443/', 'Open in your mailbox'],
  ['mail.google.com', 'Open in your mailbox'],
])('%s: %s', (webLink, label) => {
  expect(mailboxLinkLabel(webLink)).toBe(label)
})

test('people are called by their name, else by their address', () => {
  expect(senderLabel({ fromName: ' Ana ', fromAddress: 'ana@example.com' })).toBe('Ana')
  expect(senderLabel({ fromName: ' ', fromAddress: 'ana@example.com' })).toBe('ana@example.com')
  expect(senderLabel({ fromName: null, fromAddress: ' ' })).toBe('(unknown sender)')
  expect(recipientLabel([{}])).toBe('to (unknown recipient)')
  expect(recipientLabel([{ address: 'ana@example.com' }])).toBe('to ana@example.com')
  expect(recipientLabel([{}, { name: 'Ana', address: 'a@example.com' }, { name: 'Jo' }, { name: 'Kim' }])).toBe(
    'to Ana and 2 more',
  )
})
