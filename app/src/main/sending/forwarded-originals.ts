import type { Db } from '@tolvane/core/db/store.ts'
import type { MailSource } from '@tolvane/core/mail-source.ts'
import type { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeAttachmentInput } from '@tolvane/core/repos/compose/compose-attachments.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { allSpans } from '@tolvane/core/text/rich-message-blocks.ts'
import { richMessageBodyFromJson } from '@tolvane/core/text/rich-message-stored.ts'
import { plainFilename } from '#shared/text/file-names.ts'
import type { SaveComposeDraftRequest } from '#shared/views/compose.ts'
import { withReason } from '../mailbox/provider-failures.ts'
import { answeredMail, type ComposeSourceRow, composeSource } from './compose-source.ts'

export interface DraftStore {
  readonly db: Db
  readonly compose: ComposeRepo
}

/**
 * Saves what the composer changed. With its switch for the original's files, the draft gets copies of them or loses them.
 *
 * A window that closes sends its last words and is gone, so every save but one that has to fetch files is in the store
 * when this first waits.
 */
export async function saveComposeDraftWithOriginals(
  store: DraftStore,
  mailSource: MailSource | null,
  { id, expectedRevision, ...patch }: SaveComposeDraftRequest,
): Promise<ComposeDraft> {
  const { db, compose } = store
  const draft = compose.mustById(id)
  const save = () => compose.save(id, expectedRevision, patch)
  const { includeOriginalAttachments: isWanted = draft.includeOriginalAttachments } = patch
  if (isWanted === draft.includeOriginalAttachments) return save()
  if (!isWanted) {
    return db.transaction(() => {
      const saved = save()
      return compose.removeForwardedAttachments(id, saved.revision)
    })()
  }
  if (!draft.sourceMessageId) return save()

  // Nothing is written before the files are here. A save that failed halfway would leave the window with a revision that
  // is no longer the draft's, and the draft would then load again over what the user types.
  const files = await originalsOf(draft, expectedRevision, db, mailSource)
  return db.transaction(() => {
    const saved = save()
    return files.length === 0 ? saved : compose.addAttachments(id, saved.revision, files)
  })()
}

async function originalsOf(
  draft: ComposeDraft,
  expectedRevision: number,
  db: Db,
  mailSource: MailSource | null,
): Promise<ComposeAttachmentInput[]> {
  // Before all else: on this refusal alone a window that is behind loads the draft again.
  if (draft.revision !== expectedRevision) {
    throw new Error('This draft changed in another window. Reload it before editing.')
  }
  const original = composeSource(db, draft.threadId, draft.sourceMessageId)
  if (!original) throw new Error('The message this forwards is no longer in the mailbox.')
  if (!mailSource?.fetchAttachment || (await mailSource.capabilities()).attachments !== 'available') {
    throw new Error('Original attachments could not be fetched from this mailbox.')
  }
  const fetchAttachment = mailSource.fetchAttachment.bind(mailSource)
  const { source, pictures } = meantBy(original, db)
  const messageId = remoteIdOf(source, db)
  const copies = filesOf(source, db).map(async ({ provider_attachment_id, filename, mime_type }) => {
    const content = await withReason(mailSource, fetchAttachment(messageId, provider_attachment_id))
    return {
      source: 'forwarded' as const,
      filename: plainFilename(filename).trim() || 'attachment', // the sender named it, and the user can't mend that
      ...(mime_type && { mimeType: mime_type }),
      content,
    }
  })
  // The provider itself passes links on.
  return [
    ...(await Promise.all(copies)).flatMap(({ content, ...copy }) => (content ? [{ ...copy, content }] : [])),
    ...pictures,
  ]
}

/**
 * Whoever passes on their own answer, which has no files, means those of the mail that it answers. The pictures in that
 * mail's text go along as files where the answer only names them, as those to Gmail do.
 */
function meantBy(
  message: ComposeSourceRow,
  db: Db,
): { readonly source: ComposeSourceRow; readonly pictures: readonly ComposeAttachmentInput[] } {
  const isBareAnswer = message.is_from_me === 1 && filesOf(message, db).length === 0
  const answered = isBareAnswer ? answeredMail(db, message) : null
  if (!answered) return { source: message, pictures: [] }
  const pictures = picturesIn(message).length > 0 ? [] : picturesIn(answered)
  if (answered.is_deleted && filesOf(answered, db).length + pictures.length > 0) {
    throw new Error('The message that this one answers is no longer in the mailbox, and its files went with it.')
  }
  return { source: answered, pictures }
}

function filesOf({ id }: ComposeSourceRow, db: Db) {
  return new MailRepo(db).messageAttachments(id).filter((file) => file.is_inline === 0)
}

function picturesIn({ body_rich_json }: ComposeSourceRow): ComposeAttachmentInput[] {
  const spans = [...allSpans(richMessageBodyFromJson(body_rich_json)?.blocks ?? [])]
  const addresses = new Set(spans.flatMap((span) => (span.kind === 'image' && span.src) || []))
  return [...addresses].map((dataUrl, index) => {
    const [mimeType = '', data = ''] = dataUrl.slice('data:'.length).split(';base64,')
    const filename = `picture${index + 1}.${mimeType.replace('image/', '')}`
    return { source: 'forwarded', filename, mimeType, content: Buffer.from(data, 'base64') }
  })
}

function remoteIdOf({ id, thread_id }: ComposeSourceRow, db: Db): string {
  const conversation = new MailboxRepo(db).conversation(thread_id)
  return conversation?.messages.find(({ messageId }) => messageId === id)?.remoteId ?? id
}
