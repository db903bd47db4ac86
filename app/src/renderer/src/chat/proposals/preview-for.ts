/*
 * Turns an offer's kind and its loosely typed arguments into the labelled text shown before the
 * user accepts it. `previewFor` picks a function from `PREVIEWS` by kind, and that function builds
 * the body, with `trimmed` reducing whatever isn't a string to empty text. Depending on the kind,
 * an empty value then gives either a worded fallback or no preview at all.
 */
import { dueText } from '@tolvane/core/days.ts'
import type { ChatProposalView } from '#shared/views/chat.ts'

/** What accepting an offer writes or hands on, in the application's words around the exact text. */
export interface Preview {
  readonly label: string
  readonly body: string
}

type Args = ChatProposalView['args']

export function previewFor({ kind, args }: Pick<ChatProposalView, 'kind' | 'args'>): Preview | undefined {
  // A kind without an entry, such as `hide`, gives undefined here instead of throwing.
  return PREVIEWS[kind]?.(args)
}

const PREVIEWS: Readonly<Record<string, (args: Args) => Preview | undefined>> = {
  remember_rule: ({ text }) => textPreview('Standing rule', text),
  remember_fact: ({ statement }) => textPreview('Remember as fact', statement),
  refile: ({ category, reason }) => ({
    label: 'Email filing change',
    body: `Category: ${trimmed(category) || '(invalid)'}\nReason: ${trimmed(reason) || '(missing)'}`,
  }),
  // Whatever isn't exactly `tomorrow` reads as next Monday, a missing value included.
  snooze: ({ until }) => ({
    label: 'Email snooze timing',
    body: `${until === 'tomorrow' ? 'Tomorrow' : 'Next Monday'}, calculated when you apply it.`,
  }),
  complete: () => ({ label: 'Email action', body: 'Mark the email thread done in TolvaneMail.' }),
  new_task: ({ title, owner, dueAt }) => {
    const due = dueText(trimmed(dueAt))
    // The title keeps the first place even when it is blank, because `lines[0]` decides below
    // whether there is a preview: ' ' gives undefined, 'Call Ana' alone gives three lines.
    const lines = [trimmed(title), `Owner: ${trimmed(owner) || 'You'}`, due ? `Due: ${due}` : 'No due date']
    return lines[0] ? { label: 'New task', body: lines.join('\n') } : undefined
  },
  draft_reply: ({ instructions }) => textPreview('Direction for the draft', instructions),
  // Null is a request to clear and is told as one; missing or blank details give no preview.
  update_task_details: ({ details }) =>
    details === null
      ? { label: 'Working details', body: 'Clear the current working details.' }
      : textPreview('Replace working details with', details),
  add_task_note: ({ body }) => textPreview('Append progress note', body),
  set_task_owner: ({ owner }) => ({ label: 'New owner', body: trimmed(owner) || 'You' }),
  set_task_due: ({ dueAt }) => ({ label: 'New due date', body: dueText(trimmed(dueAt)) || 'No due date' }),
  complete_task: () => ({ label: 'Task action', body: 'Mark the task in view done.' }),
  reopen_task: () => ({ label: 'Task action', body: 'Reopen the task in view for active work.' }),
}

function textPreview(label: string, value: unknown): Preview | undefined {
  const body = trimmed(value)
  return body ? { label, body } : undefined
}

function trimmed(value: unknown): string {
  return typeof value === 'string' ? value.trim() : ''
}
