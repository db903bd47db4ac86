import { writeFile } from 'node:fs/promises'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import type { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import type { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import type { ComposeCalls } from '#shared/bridge.ts'
import { plainFilename } from '#shared/text/file-names.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import { outage } from '../mailbox/provider-failures.ts'
import { asId, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

export interface IncomingAttachmentServices {
  readonly desktop: Pick<Desktop, 'dialogs'>
  readonly mail: MailRepo
  readonly mailbox: MailboxRepo
  /** Null while no mailbox is connected. */
  readonly mailSource: () => MailSource | null
}

export function incomingAttachmentHandlers({
  desktop,
  mail,
  mailbox,
  mailSource,
}: IncomingAttachmentServices): Handlers<Pick<ComposeCalls, 'saveIncomingAttachment'>> {
  return {
    saveIncomingAttachment: async ({ window }, messageId, attachmentId) => {
      const source = mailSource()
      if (!source?.fetchAttachment || (await source.capabilities()).attachments !== 'available') {
        refuse('Attachment download is not available for this mailbox.')
      }
      const attachments = mail.messageAttachments(asId(messageId))
      const attachment =
        attachments.find((each) => each.provider_attachment_id === attachmentId) ??
        refuse('That attachment is no longer part of this message.')
      const remoteId =
        mailbox.messageRemoteId(attachment.message_id) ??
        refuse('That message is no longer in the local mailbox cache.')

      const proposedName = proposedFilename(attachment.filename)
      const file = await desktop.dialogs.saveFile(window, { proposedName, title: 'Save attachment' })
      if (!file) return false
      const content = await source
        .fetchAttachment(remoteId, attachment.provider_attachment_id)
        .catch((error: unknown) => {
          const reason = outage(error, providerLabel(source.provider))
          throw reason ? new Error(reason, { cause: error }) : error
        })
      await writeFile(file, content)
      return true
    },
  }
}

/** What file systems or shells take for more than a name. */
const RESERVED = /[<>:"|?*]/g
/** In bytes, as the strictest file systems count them. */
const LONGEST_NAME = 255

/** The sender named the file. Where it is saved is the user's to say, so no more than a plain name is proposed. */
export function proposedFilename(filename: string): string {
  const name = filename.split(/[/\\]/).at(-1) ?? ''
  const plain = plainFilename(name).replace(RESERVED, '_').trim()
  return /^[._]*$/.test(plain) ? 'attachment' : shortened(plain)
}

/** The ending stays: it says what opens the file. */
function shortened(name: string): string {
  const bytes = Buffer.from(name)
  if (bytes.length <= LONGEST_NAME) return name
  const ending = name.match(/\.\w{1,9}$/)?.[0] ?? ''
  const beginning = bytes.subarray(0, LONGEST_NAME - ending.length).toString()
  return beginning.replace(/\ufffd+$/, '') + ending // half a character may stand at the cut
}
