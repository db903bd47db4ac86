import type { AgentFailureIncidentView } from '#shared/views/agent-runs.ts'
import type { DraftCountsView } from '#shared/views/drafts.ts'
import type { TaskCountsView } from '#shared/views/tasks.ts'
import type { TriageCounts } from '#shared/views/triage.ts'
import { plural } from '../../components/plural.ts'
import { shortcutLabel } from '../../window/shortcuts.ts'
import type { ViewId } from '../../window/view-ids.ts'

export type CommandGroup = 'Suggested' | 'Jump to' | 'Recovery' | 'Search mail'

/** One row of the palette. Each does something: what can't be done now isn't there. */
export interface Command {
  readonly id: string
  readonly label: string
  /** Finds the row in place of a label that quotes a mail: whoever types words out of a mail searches for it. */
  readonly name?: string
  /** Stands at the right end: a count, a shortcut, who does it. */
  readonly hint?: string
  readonly group: CommandGroup
  /** Further words that find the row. */
  readonly keywords?: string
  readonly run: () => void
}

export interface CommandContext {
  readonly unreviewed: number
  readonly counts?: TriageCounts
  readonly taskCounts?: TaskCountsView
  readonly draftCounts?: DraftCountsView
  readonly hasBriefToday: boolean
  readonly veskEnabled: boolean
  /** The last action that can be taken back. */
  readonly undoable: { readonly id: string; readonly summary: string } | undefined
  /** Open ones. */
  readonly failures: readonly AgentFailureIncidentView[]
}

export interface CommandActions {
  readonly review: () => void
  readonly checkAiProvider: () => void
  readonly retryFailedItems: (incidentId: string) => void
  readonly buildBrief: () => void
  readonly sync: () => void
  readonly undo: (actionId: string) => void
  readonly jump: (view: ViewId, focus?: string) => void
  readonly askVesk: () => void
  readonly newMessage: () => void
}

const MAX_RETRIES = 5

const VIEWS: readonly (readonly [ViewId, label: string, keywords: string])[] = [
  ['brief', 'Daily brief', 'morning summary today'],
  ['triage', 'Triage queue', 'review classify urgency'],
  ['drafts', 'Drafts', 'replies nudges approve drafter chaser written waiting send'],
  ['board', 'Board', 'stages cards columns kanban'],
  ['tasks', 'Tasks', 'commitments owners due delegated mine'],
  ['cal', 'Calendar', 'month week due dates tasks follow-ups planning snoozed commitments'],
  ['mail', 'Mail mirror', 'all mail messages threads inbox sent archive'],
  ['agents', 'Agents', 'reviewer rules accuracy'],
  ['memory', 'Memory', 'preferences people vendors precedents learned'],
  ['log', 'Activity log', 'history undo what it did'],
  ['settings', 'Connections', 'outlook providers routing models'],
  ['setup', 'First-run setup', 'onboarding connect'],
]

const QUEUES = [
  ['needs_decision', 'Needs decision'],
  ['needs_reply', 'Needs reply'],
  ['waiting', 'Waiting on others'],
] as const

/** Enter runs the first row, so what waits comes first, and what is paid comes after the free look at it. */
export function buildCommands(context: CommandContext, actions: CommandActions): Command[] {
  return [...suggestions(context, actions), ...jumps(context, actions), ...recovery(context, actions)]
}

function suggestions(
  { unreviewed, hasBriefToday, veskEnabled, undoable, failures }: CommandContext,
  actions: CommandActions,
): Command[] {
  const rows: (Omit<Command, 'group'> | false)[] = [
    unreviewed > 0 && {
      id: 'review',
      label: `Review ${unreviewed.toLocaleString()} new ${unreviewed === 1 ? 'thread' : 'threads'}`,
      hint: 'reviewer',
      keywords: 'classify score triage run',
      run: actions.review,
    },
    !hasBriefToday && {
      id: 'brief',
      label: "Build today's brief",
      hint: 'brief',
      keywords: 'daily morning summary generate',
      run: actions.buildBrief,
    },
    failures.length > 0 && {
      id: 'agent-recovery',
      label: 'Review agent failures',
      hint: 'recovery',
      keywords: 'retry failed items errors incidents',
      run: () => actions.jump('agents'),
    },
    ...failures.slice(0, MAX_RETRIES).map(({ id, agent, category, attempted }) => ({
      id: `retry-failure-${id}`,
      label: `Retry failed items · ${agent}`,
      hint: `${category.replaceAll('_', ' ')} · ${attempted} attempted`,
      keywords: 'agent recovery retry failed items errors incidents',
      run: () => actions.retryFailedItems(id),
    })),
    {
      id: 'new-message',
      label: 'New message',
      hint: shortcutLabel('N'),
      keywords: 'compose write email new',
      run: actions.newMessage,
    },
    veskEnabled && {
      id: 'ask-vesk',
      label: 'Ask Vesk',
      hint: 'vesk',
      keywords: 'chat question why explain remember rule ignore sender talk',
      run: actions.askVesk,
    },
    {
      id: 'sync',
      label: 'Sync mailbox now',
      hint: 'mail',
      keywords: 'pull fetch mail delta refresh gmail outlook graph',
      run: actions.sync,
    },
    undoable !== undefined && {
      id: 'undo',
      label: `Undo: ${undoable.summary}`,
      name: 'Undo',
      hint: 'reversible',
      keywords: 'revert reverse mistake',
      run: () => actions.undo(undoable.id),
    },
  ]
  return rows.filter((row) => row !== false).map((row) => ({ ...row, group: 'Suggested' }))
}

/** A count is a reason to go somewhere, so those rows stand before the plain views. */
function jumps({ counts, draftCounts, taskCounts }: CommandContext, { jump }: Pick<CommandActions, 'jump'>): Command[] {
  const counted = [
    {
      id: 'jump-held',
      label: 'Held for you',
      count: counts?.held,
      noun: 'thread',
      keywords: 'uncertain low confidence ambiguous',
      run: () => jump('triage', 'all'),
    },
    ...QUEUES.map(([queue, label]) => ({
      id: `jump-${queue}`,
      label,
      count: counts?.[queue],
      noun: 'thread',
      run: () => jump('triage', queue),
    })),
    {
      id: 'jump-drafts',
      label: 'Drafts (TolvaneMail)',
      count: draftCounts?.live,
      noun: 'draft',
      keywords: 'replies written drafter composer edit nudge send',
      run: () => jump('drafts'),
    },
    {
      id: 'jump-overdue-tasks',
      label: 'Overdue tasks',
      count: taskCounts?.overdue,
      noun: 'task',
      keywords: 'late missed deadline past due',
      run: () => jump('tasks', 'overdue'),
    },
  ]
  const views = VIEWS.map(([view, label, keywords]) => ({ id: `view-${view}`, label, keywords, run: () => jump(view) }))
  return [
    ...counted.flatMap(({ count = 0, noun, ...row }) => (count > 0 ? { ...row, hint: plural(count, noun) } : [])),
    ...views,
  ].map((row) => ({ ...row, group: 'Jump to' }))
}

/** It costs a call and tells something only while an agent fails, so Enter on an empty query never reaches it. */
function recovery({ failures }: CommandContext, { checkAiProvider }: CommandActions): Command[] {
  if (failures.length === 0) return []
  return [
    {
      id: 'check-ai-provider',
      label: 'Check AI provider with synthetic batch',
      hint: 'diagnostic',
      group: 'Recovery',
      keywords: 'codex claude provider test connection batch',
      run: checkAiProvider,
    },
  ]
}

/** More words find less. */
export function matchCommands(commands: readonly Command[], query: string): readonly Command[] {
  const terms = query.toLowerCase().split(/\s+/).filter(Boolean)
  return commands.filter(({ label, name = label, keywords = '', hint = '' }) => {
    const words = `${name} ${keywords} ${hint}`.toLowerCase()
    return terms.every((term) => words.includes(term))
  })
}

/** Stands after all commands that match, so that free text becomes a search only where it means nothing else. */
export function mailSearchCommand(query: string, search: (query: string) => void): Command | null {
  const words = query.trim()
  if (words === '') return null
  return {
    id: 'search-mail',
    label: `Search Mail mirror for “${words}”`,
    hint: 'subjects · bodies · senders',
    group: 'Search mail',
    run: () => search(words),
  }
}
