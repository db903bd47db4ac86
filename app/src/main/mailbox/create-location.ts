import type { MailSource, ProviderLocation } from '@tolvane/core/mail-source.ts'
import type { AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import type { MailboxRepo, MailLocation } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { createLocationFailure } from './location-failures.ts'
import { reasonOf } from './provider-failures.ts'

/** Makes a folder or label in the mailbox, as the mailbox knows it, and gives the one in the mirror. */
export async function createMailLocation(
  source: MailSource | null,
  mailbox: MailboxRepo,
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
  const created = await source.createLocation(displayName).catch((error: unknown) => {
    const sentence = createLocationFailure(error, { noun, name: displayName, provider: providerLabel(source.provider) })
    throw new Error(sentence ?? reasonOf(error, source), { cause: error })
  })
  const id = mailbox.upsertLocation({ ...(await readBack(source, created)), accountId: account.id })
  const location = mailbox.locations(account.id).find((each) => each.id === id)
  if (!location) throw new Error('The destination was created but could not be opened locally.')
  return location
}

async function readBack(source: MailSource, created: ProviderLocation): Promise<ProviderLocation> {
  if (!source.listLocations) return created
  const found = (await source.listLocations()).find(({ remoteId }) => remoteId === created.remoteId)
  if (!found) throw new Error('The provider created that destination, but it could not be read back yet.')
  return found
}
