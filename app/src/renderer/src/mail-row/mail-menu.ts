import type { MenuAction, MenuItem } from '../components/menu/menu-items.ts'
import { countSuffix } from '../components/plural.ts'

/** The clicked row, as its menu sees it. */
export interface MailMenuTarget {
  readonly threadId: string
  readonly subject?: string
  /** Marked in this application. The mailbox knows nothing of it. */
  readonly markedUnread: boolean
  /** Such a thread stands only where hidden ones are listed. */
  readonly hidden: boolean
  /** The last change of the thread that can be undone. */
  readonly undoableActionId?: string
}

/** What each screen makes of its rows. */
export type MailRowTarget = MailMenuTarget

export interface MailMenuContext {
  /** How many threads the menu acts on. */
  readonly count: number
  readonly drafterEnabled: boolean
  readonly taskerEnabled: boolean
  readonly veskEnabled: boolean
  /** Something that was begun in this menu is not finished. */
  readonly busy: boolean
  /** An open failure that names one of the threads, and how many items it has. */
  readonly recoveryIncidentId?: string
  readonly recoveryCount?: number
}

export interface MailMenuActions {
  readonly open: () => void
  readonly draftReply: () => void
  /** Without it the menu offers no chat. */
  readonly openChat?: () => void
  readonly extractTasks: () => void
  readonly retryFailedItems: () => void
  readonly newTask: () => void
  readonly markUnread: (unread: boolean) => void
  readonly snooze: () => void
  readonly complete: () => void
  readonly hide: (hidden: boolean) => void
  readonly undo: (actionId: string) => void
}

/** The menu of every row that stands for a mail, in whatever view. */
export function buildMailMenu(
  { hidden, markedUnread, undoableActionId }: MailMenuTarget,
  { count, busy, recoveryIncidentId, recoveryCount, ...enabled }: MailMenuContext,
  actions: MailMenuActions,
): readonly MenuItem[] {
  const isMany = count > 1
  const threads = countSuffix(count, 'thread')
  const label = (one: string, many: string) => (isMany ? `${many}${threads}` : one)
  const item = (id: string, text: string, run: () => void, more: Partial<MenuAction> = {}): MenuItem => {
    return { kind: 'item', id, label: text, disabled: busy, run, ...more }
  }
  const forOne = (reason: string) => (isMany ? { disabled: true, note: reason } : {})
  const by = (agent: string, isOn: boolean) => (isOn ? {} : { disabled: true, note: agentOff(agent) })

  if (hidden) return [item('unhide', label('Restore to the list', 'Restore'), () => actions.hide(false))]

  const read = { hint: 'o', disabled: false, ...forOne('Reading opens one thread at a time.') }
  const draft = by('Drafter', enabled.drafterEnabled)
  const chat = { hint: 'c', ...by('Vesk', enabled.veskEnabled), ...forOne('A conversation is about one thread.') }
  const extract = by('Tasker', enabled.taskerEnabled)
  const newTask = { disabled: false, ...forOne('A written task belongs to one thread.') }
  const items: MenuItem[] = [
    item('open', 'Read', actions.open, read),
    item('draft', label('Draft a reply', 'Draft replies'), actions.draftReply, draft),
    ...(actions.openChat ? [item('chat', 'Open a chat', actions.openChat, chat)] : []),
    { kind: 'separator', id: 'sep-tasks' },
    { kind: 'label', id: 'label-tasks', text: 'Tasks' },
    item('extract-tasks', label('Find commitments', 'Find commitments in'), actions.extractTasks, extract),
    item('new-task', 'New task…', actions.newTask, newTask),
  ]
  if (recoveryIncidentId !== undefined) {
    const retry = `Retry failed items${recoveryCount ? ` (${recoveryCount})` : ''}`
    const note = 'Retries only items still pending from this failed run.'
    items.push(item('retry-failed-items', retry, actions.retryFailedItems, { note }))
  }
  const clear = label('Clear the unread mark', 'Clear the unread mark on')
  items.push(
    { kind: 'separator', id: 'sep-state' },
    markedUnread
      ? item('mark-read', clear, () => actions.markUnread(false), { hint: 'here' })
      : item('mark-unread', `Mark${threads} unread`, () => actions.markUnread(true), { hint: 'here' }),
    item('snooze', `Snooze${threads} to tomorrow`, actions.snooze, { hint: 's' }),
    item('complete', `Mark${threads} done`, actions.complete),
    item('hide', `Hide${threads}`, () => actions.hide(true), { danger: true }),
  )
  if (undoableActionId !== undefined && !isMany) {
    const undo = () => actions.undo(undoableActionId)
    items.push({ kind: 'separator', id: 'sep-undo' }, item('undo', 'Undo the last action here', undo, { hint: 'u' }))
  }
  return items
}

function agentOff(name: string): string {
  return `The ${name} is turned off — see Agents.`
}
