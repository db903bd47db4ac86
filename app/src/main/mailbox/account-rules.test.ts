import type { MailboxCapabilities } from '@tolvane/core/mail-source.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { canSendFrom, missingKeysFor, refuseCrossMailboxSend, signOutOf } from './account-rules.ts'

afterEach(() => vi.unstubAllEnvs())

const google = { provider: 'google' }
const microsoft = { provider: 'microsoft', home_account_id: 'ana.home' }
/** Stored before there was another provider. */
const early = { provider: null, home_account_id: 'early.home' }

test.each([
  [google, ['google']],
  [microsoft, ['ana.home']],
  [early, ['early.home']],
  [{ provider: 'microsoft', home_account_id: null }, []],
  [null, []],
])('signing out of %o reaches only its own grant', async (account, signedOut) => {
  const seen: string[] = []
  await signOutOf(account, {
    auth: { signOut: async (homeAccountId) => void seen.push(homeAccountId) },
    google: { signOut: async () => void seen.push('google') },
  })
  expect(seen).toEqual(signedOut)
  await signOutOf(account, { auth: null, google: null })
})

test('a mailbox is told only of the settings of its own provider', () => {
  for (const key of ['MS_CLIENT_ID', 'MS_TENANT_ID', 'GOOGLE_CLIENT_ID', 'GOOGLE_CLIENT_SECRET']) {
    vi.stubEnv(`TOLVANE_${key}`, '')
  }
  expect(missingKeysFor(google)).toEqual(['TOLVANE_GOOGLE_CLIENT_ID', 'TOLVANE_GOOGLE_CLIENT_SECRET'])
  expect(missingKeysFor(early)).toEqual(['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID'])
  expect(missingKeysFor(null)).toEqual(missingKeysFor(microsoft))
})

test('whether a mailbox can send is for its grant to say', async () => {
  const source = (send: MailboxCapabilities['send']) => ({
    capabilities: async () => ({ send }) as MailboxCapabilities,
  })
  expect(await canSendFrom(source('available'))).toBe(true)
  expect(await canSendFrom(source('consent-required'))).toBe(false)
  expect(await canSendFrom(null)).toBe(false)
})

test('a draft leaves only from the mailbox of its thread', () => {
  refuseCrossMailboxSend('account-1', 'account-1')
  for (const live of ['account-2', null]) {
    expect(() => refuseCrossMailboxSend('account-1', live)).toThrow('belongs to a mailbox that is no longer connected')
  }
  expect(() => refuseCrossMailboxSend(null, null)).toThrow('no longer connected')
})
