import type { MailSortView } from '#shared/views/mailbox.ts'

/** In the order of the Sort menu. */
export const SORT_OPTIONS: readonly { readonly value: MailSortView; readonly label: string }[] = [
  { value: 'date_desc', label: 'Newest' },
  { value: 'date_asc', label: 'Oldest' },
  { value: 'sender_asc', label: 'Sender A–Z' },
  { value: 'sender_desc', label: 'Sender Z–A' },
  { value: 'subject_asc', label: 'Subject A–Z' },
  { value: 'subject_desc', label: 'Subject Z–A' },
  { value: 'unread_first', label: 'Unread first' },
  { value: 'read_first', label: 'Read first' },
  { value: 'attachments_first', label: 'Attachments first' },
  { value: 'no_attachments_first', label: 'No attachments first' },
]

/** An order that isn't known shows the newest first, as the store does. */
export function sortLabel(sort: MailSortView): string {
  return SORT_OPTIONS.find(({ value }) => value === sort)?.label ?? 'Newest'
}
