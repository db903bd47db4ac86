export type MailMenuActionId =
  | 'read'
  | 'draft'
  | 'chat'
  | 'extract-tasks'
  | 'new-task'
  | 'mark-read'
  | 'mark-unread'
  | 'snooze'
  | 'complete'
  | 'hide'
  | 'unhide'
  | 'undo'

/** Where the user sees what came of it: in the reader, beside the row, or at the foot of the window. */
export type MailActionDisplay = 'reader' | 'attached' | 'shared'

/** These leave the row where it is. */
const BESIDE_THE_ROW: readonly MailMenuActionId[] = [
  'draft',
  'chat',
  'extract-tasks',
  'new-task',
  'mark-read',
  'mark-unread',
]

export function mailActionDisplay(action: MailMenuActionId, count: number, hasAnchor: boolean): MailActionDisplay {
  if (action === 'read') return 'reader'
  return count === 1 && hasAnchor && BESIDE_THE_ROW.includes(action) ? 'attached' : 'shared'
}
