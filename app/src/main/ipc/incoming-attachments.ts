import { writeFile } from 'node:fs/promises'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import type { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import type { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import type { ComposeCalls } from '#shared/bridge.ts'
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
      await writeFile(file, await source.fetchAttachment(remoteId, attachment.provider_attachment_id))
      return true
    },
  }
}

/** What file systems or shells take for more than a name, and marks that let "exe.pdf" read as another ending. */
const RESERVED = /[\p{Cc}\u202a-\u202e\u2066-\u2069<>:"|?*]/gu

/** The sender named the file. Where it is saved is the user's to say, so no more than a plain name is proposed. */
export function proposedFilename(filename: string): string {
  const name = filename.split(/[/\\]/).at(-1) ?? ''
  const plain = name.replace(RESERVED, '_').trim()
  return /^[._]*$/.test(plain) ? 'attachment' : plain
}
