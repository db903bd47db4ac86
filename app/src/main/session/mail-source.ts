import { setTimeout } from 'node:timers/promises'
import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import { NotSignedInError } from '@tolvane/core/mail-errors.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import type { ProviderOptions } from '@tolvane/core/provider-requests.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { RequestGate } from '@tolvane/core/request-gate.ts'
import type { GmailAuth } from '@tolvane/gmail/gmail-auth.ts'
import { GmailClient } from '@tolvane/gmail/gmail-client.ts'
import { GmailMailSource } from '@tolvane/gmail/gmail-mail-source.ts'
import { gmailGate } from '@tolvane/gmail/request-costs.ts'
import type { GraphAuth } from '@tolvane/graph/graph-auth.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { GraphMailSource } from '@tolvane/graph/graph-mail-source.ts'
import { isGoogle } from '../mailbox/account-rules.ts'
import { isSignInUnreachable } from '../mailbox/provider-failures.ts'
import type { Outside } from '../outside.ts'
import type { SignInClients } from './sign-in-clients.ts'

/** How a mailbox's requests leave. */
export type Road = Required<Pick<ProviderOptions, 'fetch' | 'clock' | 'gate'>>

/** The one gate of each mailbox: what still runs with an earlier grant counts, too. */
export class Roads {
  readonly #outside: Pick<Outside, 'fetch' | 'clock' | 'requestClock'>
  readonly #gates = new Map<string, RequestGate>()

  constructor(outside: Pick<Outside, 'fetch' | 'clock' | 'requestClock'>) {
    this.#outside = outside
  }

  to(account: AccountRow | null): Road {
    const { fetch, clock, requestClock = clock } = this.#outside
    const mailbox = `${account?.provider} ${account?.id}`
    const gate = this.#gates.get(mailbox) ?? (isGoogle(account) ? gmailGate : graphGate)(requestClock)
    this.#gates.set(mailbox, gate)
    return { fetch, clock: requestClock, gate }
  }
}

/** Microsoft takes no more requests at a time, and 10,000 in ten minutes. */
const graphGate = (clock: Clock) => new RequestGate({ atOnce: 4, unitsAMinute: 1100, unitsInAdvance: 600, clock })

/**
 * The way to the account's mailbox, or null while its provider is not configured. It works with that account's grant
 * alone: after the user has signed in to another mailbox, this one must neither read nor send there.
 */
export function buildSource(account: AccountRow | null, clients: SignInClients, road: Road): MailSource | null {
  if (account && isGoogle(account)) return clients.google && gmailSource(account.email, clients.google, road)
  return clients.auth && graphSource(account?.home_account_id ?? undefined, clients.auth, road)
}

function gmailSource(email: string, auth: GmailAuth, road: Road): MailSource {
  const token = (refused?: string) => auth.accessToken(email, refused)
  const client = new GmailClient({ ...road, token, onThrottle: sayWait('Gmail') })
  return new GmailMailSource(client, {
    canSend: () => auth.canSend(),
    canModify: () => auth.canModify(),
    onProgress({ fetched, label }) {
      if (fetched % 100 === 0) console.log(`[sync] ${label}: ${fetched} messages read`)
    },
  })
}

function graphSource(homeAccountId: string | undefined, auth: GraphAuth, road: Road): MailSource {
  const token = (refused?: string) => auth.accessToken(homeAccountId, refused)
  const client = new GraphClient({ ...road, token, onThrottle: sayWait('Graph') })
  return new GraphMailSource(client, { attachmentContext, canWrite: grantCheck(token) })
}

/** What asks is a screen, which must not wait for the network: after this it gets the last answer there was. */
const PATIENCE_MS = 100

/** Whether the grant still stands. It is not lost because nobody can be asked about it now, or because the disk is full. */
function grantCheck(token: () => Promise<string>): () => Promise<boolean> {
  let isGood = true
  let checking: Promise<void> | null = null
  return async () => {
    checking ??= token()
      .then(
        () => true,
        (error) => !(error instanceof NotSignedInError) || isSignInUnreachable(error),
      )
      .then((answer) => {
        isGood = answer
        checking = null
      })
    await Promise.race([checking, setTimeout(PATIENCE_MS)])
    return isGood
  }
}

function sayWait(service: string): ProviderOptions['onThrottle'] {
  return ({ waitMs, attempt }) =>
    console.log(`[sync] throttled by ${service}, waiting ${Math.round(waitMs)}ms (attempt ${attempt})`)
}
