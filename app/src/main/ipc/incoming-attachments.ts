import { randomUUID } from 'node:crypto'
import { rename, rm, writeFile } from 'node:fs/promises'
import path from 'node:path'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import type { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import type { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import type { ComposeCalls } from '#shared/bridge.ts'
import { plainFilename } from '#shared/text/file-names.ts'
import { withReason } from '../mailbox/provider-failures.ts'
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
      const content = await withReason(source, source.fetchAttachment(remoteId, attachment.provider_attachment_id))
      if (!content) refuse('The mail only links to this file, which lies in the cloud. Open it in your mail app.')
      await replaceFile(file, content)
      return true
    },
  }
}

/** Until all of it is written, a file that was at its place stays there. */
async function replaceFile(file: string, content: Uint8Array): Promise<void> {
  const unfinished = path.join(path.dirname(file), `.${randomUUID()}.part`)
  try {
    await writeFile(unfinished, content, { flush: true })
    await rename(unfinished, file)
  } catch (error) {
    await rm(unfinished, { force: true })
    throw error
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
