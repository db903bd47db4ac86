import type { ComposeDraftView } from '../views/compose.ts'

export type UntouchedDraftFields = Pick<
  ComposeDraftView,
  'mode' | 'origin' | 'state' | 'revised' | 'subject' | 'bodyText' | 'includeOriginalAttachments'
> & {
  readonly [List in 'to' | 'cc' | 'bcc' | 'attachments']: readonly unknown[]
}

/**
 * A new message is stored as soon as it opens. One in which nothing was ever written is thrown away when it closes,
 * without a question, so nothing may pass for one that holds as much as a blank.
 */
export function isUntouchedNewDraft(draft: UntouchedDraftFields): boolean {
  const { mode, origin, state, revised, to, cc, bcc, subject, bodyText, includeOriginalAttachments, attachments } =
    draft
  return (
    mode === 'new' &&
    origin === 'human' &&
    state === 'editing' &&
    !revised &&
    subject === '' &&
    bodyText === '' &&
    !includeOriginalAttachments &&
    [to, cc, bcc, attachments].every((list) => list.length === 0)
  )
}
