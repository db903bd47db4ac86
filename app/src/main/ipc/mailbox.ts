import { randomUUID } from 'node:crypto'
import { inSteps } from '@tolvane/core/in-steps.ts'
import type { AccountRepo, AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import type { MailboxQuery, MailboxRepo, MailLocation } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { MailboxCalls } from '#shared/bridge.ts'
import type { MailboxCapabilitiesView, MailLocationView } from '#shared/views/mailbox.ts'
import { drainWaitingMail } from '../agents/drain-agents.ts'
import type { Services } from '../boot.ts'
import { createMailLocation } from '../mailbox/create-location.ts'
import { ProviderPages } from '../mailbox/provider-pages.ts'
import type { MailboxSession } from '../session/mailbox-session.ts'
import { asId, asText, refuse } from './arguments.ts'
import { NO_CAPABILITIES } from './connection.ts'
import type { Handlers } from './handlers.ts'
import { asConversationAction, asMailboxQuery, asMutationTarget } from './mailbox-arguments.ts'

export function mailboxHandlers(services: Services): Handlers<MailboxCalls> {
  const { db, desktop, accounts, mailbox, session } = services
  const { operations } = session
  const pages = new ProviderPages(
    db,
    () => session.source,
    () => desktop.isOnline(),
    () => void drainWaitingMail(services, 'sync'), // the sync will find that mail known
  )
  return {
    mailboxCapabilities: () => capabilities(session, accounts),
    mailLocations: () => mailbox.locations(primaryAccount(accounts).id).map(toLocationView),
    mailboxPage: (query) => inSteps(mailbox.browsing(primaryAccount(accounts).id, asMailboxQuery(query))),
    mailboxCount: (query) => inSteps(mailbox.counting(primaryAccount(accounts).id, asMailboxQuery(query))),
    hydrateMailboxPage: (query, isNewVisit) =>
      pages.hydrate(primaryAccount(accounts), asProviderQuery(query, mailbox), isNewVisit === true),
    preflightMailbox: (query) => pages.count(primaryAccount(accounts), asProviderQuery(query, mailbox)),
    conversationLabelStates: (threadId) => mailbox.labelStates(asId(threadId)),

    createMailLocation: async (displayName) => {
      const name = asLocationName(displayName)
      return toLocationView(await createMailLocation(db, session.source, primaryAccount(accounts), name))
    },
    mutateMailbox: async (givenTarget, givenAction, givenGroupId) => {
      const account = primaryAccount(accounts)
      const target = asMutationTarget(givenTarget)
      const action = asConversationAction(givenAction)
      const groupId = asText(givenGroupId) ?? randomUUID()
      if (target.kind === 'query') {
        // The mirror may lack mail that the query would find at the provider.
        const count = await pages.count(account, target.query)
        if (count !== target.confirmedCount) {
          return { groupId, requested: 0, succeeded: 0, failed: [], operationIds: [], countChanged: count }
        }
      }
      return operations.apply(account.id, target, action, groupId)
    },
    cancelMailboxMutation: async (groupId) => operations.cancel(asId(groupId)),
    undoMailboxOperation: (operationId) => operations.undo(asId(operationId)),
  }
}

export function primaryAccount(accounts: AccountRepo): AccountRow {
  return accounts.primary() ?? refuse('Connect a mailbox before using the Inbox.')
}

async function capabilities(session: MailboxSession, accounts: AccountRepo): Promise<MailboxCapabilitiesView> {
  const { source, operations } = session
  if (!source) return NO_CAPABILITIES
  const account = accounts.primary()
  const remainingConversations = account ? operations.writePreparationRemaining(account.id) : 0
  const writePreparation = remainingConversations > 0 ? { remainingConversations } : undefined
  return { ...(await source.capabilities()), writePreparation }
}

/** A query that the provider is asked, too. It knows a location by another id than the window. */
function asProviderQuery(value: unknown, mailbox: MailboxRepo): MailboxQuery {
  const query = asMailboxQuery(value)
  const id = query.locationId || '@all'
  return id.startsWith('@') || mailbox.locationRemoteId(id) ? query : refuse('That folder is no longer there.')
}

function asLocationName(value: unknown): string {
  const name = asText(value)?.trim()
  if (!name || /[/\\]/.test(name)) return refuse('Enter a top-level folder or label name without slashes.')
  return name
}

/** The provider's own id of it is none of a window's business. */
function toLocationView({ remoteId: _remoteId, ...location }: MailLocation): MailLocationView {
  return location
}
