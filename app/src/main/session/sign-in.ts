import type { AccountRepo, AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { explainGoogleAuthError } from '@tolvane/gmail/gmail-auth.ts'
import { MissingConfigError, missingGoogleKeys, missingGraphKeys } from '../configuration/config.ts'
import type { Install } from '../configuration/env-file.ts'
import type { SignInClients } from './sign-in-clients.ts'

/** Waits for the user's consent in the browser, and then records the mailbox. */
export async function signInToOutlook(
  { auth }: SignInClients,
  accounts: AccountRepo,
  install: Install,
): Promise<AccountRow> {
  if (!auth) throw new MissingConfigError(missingGraphKeys(), install)
  const { username, name, homeAccountId } = await auth.signIn()
  return accounts.connect({ email: username, displayName: name, homeAccountId, provider: 'microsoft' })
}

/** As `signInToOutlook`. */
export async function signInToGoogle(
  { google }: SignInClients,
  accounts: AccountRepo,
  install: Install,
): Promise<AccountRow> {
  if (!google) throw new MissingConfigError(missingGoogleKeys(), install)
  try {
    const { email } = await google.signIn()
    return accounts.connect({ email, provider: 'google' })
  } catch (error) {
    throw new Error(explainGoogleAuthError(error), { cause: error })
  }
}
