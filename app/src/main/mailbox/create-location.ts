import type { Db } from '@tolvane/core/db/store.ts'
import type { MailSource, ProviderLocation } from '@tolvane/core/mail-source.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo, type MailLocation } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { Discovery } from './discovery.ts'
import { createLocationFailure } from './location-failures.ts'
import { errorStatus, reasonOf } from './provider-failures.ts'

/** Makes a folder or label in the mailbox, as the mailbox knows it, and gives the one in the mirror. */
export async function createMailLocation(
  db: Db,
  source: MailSource | null,
  account: AccountRow,
  displayName: string,
): Promise<MailLocation> {
  const capabilities = await source?.capabilities()
  if (!source?.createLocation || capabilities?.createLocation !== 'available') {
    throw new Error(
      capabilities?.createLocation === 'consent-required'
        ? 'Reconnect this mailbox to create a destination.'
        : 'This provider cannot create a destination here.',
    )
  }
  const noun = capabilities.locationModel === 'labels' ? 'label' : 'folder'
  try {
    const created = await source.createLocation(displayName)
    const mailbox = new MailboxRepo(db)
    const id = mailbox.upsertLocation({ ...(await readBack(source, created)), accountId: account.id })
    const location = mailbox.locations(account.id).find((each) => each.id === id)
    if (!location) throw new Error('The destination was created but could not be opened locally.')
    return location
  } catch (error) {
    // It may be there all the same: the answer got lost, or somebody has made it elsewhere.
    const missed = (await newLocations(db, source, account.id)).find((location) => location.displayName === displayName)
    if (missed && errorStatus(error) !== 409) return missed
    const sentence = createLocationFailure(error, { noun, name: displayName, provider: providerLabel(source.provider) })
    throw new Error(sentence ?? reasonOf(error, source), { cause: error })
  }
}

/** Those that the mirror didn't know until now. */
async function newLocations(db: Db, source: MailSource, accountId: string): Promise<MailLocation[]> {
  const mailbox = new MailboxRepo(db)
  const known = new Set(mailbox.locations(accountId).map(({ id }) => id))
  await new Discovery(db).discover(source, accountId).catch(() => {}) // the user hears why the first request failed
  return mailbox.locations(accountId).filter(({ id }) => !known.has(id))
}

async function readBack(source: MailSource, created: ProviderLocation): Promise<ProviderLocation> {
  if (!source.listLocations) return created
  const found = (await source.listLocations()).find(({ remoteId }) => remoteId === created.remoteId)
  if (!found) throw new Error('The provider created that destination, but it could not be read back yet.')
  return found
}
