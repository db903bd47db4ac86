import { expect, test } from 'vitest'
import type { MailAddress } from './mail-source.ts'
import { isWrittenByUser } from './own-mail.ts'

const ANA = { name: 'Ana Lindqvist', address: 'Ana@Example.com' }
const SECOND_MAILBOX = { address: 'ana@second.example' }
const VISITOR = { name: 'Cara', address: 'cara@customer.example' }

test.each<[string, MailAddress | undefined, MailAddress[], boolean]>([
  ['the user’s own', ANA, [], true],
  ['with their own address for the answer', ANA, [{ address: 'ana@example.com' }], true],
  ['with their second mailbox for the answer', ANA, [SECOND_MAILBOX], true],
  ['with a name that has no address', ANA, [{ name: 'Ana Lindqvist' }], true],
  ['of their web form', ANA, [VISITOR], false],
  ['of a form that names them, too', ANA, [ANA, VISITOR], false],
  ['somebody else’s, to be answered to the user', VISITOR, [ANA], false],
  ['nobody’s', undefined, [], false],
])('mail %s', (_, from, replyTo, isOwn) => {
  const myAddresses = new Set(['ana@example.com', 'ana@second.example'])
  expect(isWrittenByUser({ from, replyTo }, { myAddresses })).toBe(isOwn)
})
