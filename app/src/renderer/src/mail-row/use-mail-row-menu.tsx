import { type ReactNode, use, useState } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { IsoTime } from '#shared/views/values.ts'
import type { MailAgent } from '../agents/drafting-words.ts'
import { isAgentOn } from '../agents/is-agent-on.ts'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'
import { useLatest } from '../hooks/use-latest.ts'
import { type Undoables, useRowMenu } from '../rows/row-menu/use-row-menu.tsx'
import { addTask } from '../task-forms/add-task.ts'
import { type NewTask, NewTaskForm } from '../task-forms/NewTaskForm.tsx'
import { retryText } from '../window/agent-runs/retry-text.ts'
import { openFailureOf, useAgentFailures } from '../window/agent-runs/use-agent-failures.ts'
import { OpenRowChat } from '../window/row-chat.ts'
import { sendWindowEvent } from '../window/window-events.ts'
import { askAgentAboutAll, workingOn } from './agent-work.ts'
import { type MailMenuActionId, mailActionDisplay } from './mail-action-display.ts'
import { buildMailMenu, type MailMenuContext, type MailRowTarget } from './mail-menu.ts'
import { CLEAR_UNREAD, COMPLETE, HIDE, MARK_UNREAD, RESTORE, SNOOZE, type ThreadChange } from './thread-changes.ts'
import { type MailRowPlace, REMOVE_TASK, useRowNotice } from './use-row-notice.tsx'

export interface MailRowMenuOptions {
  /** Undefined until they are known. Every agent counts as on then. */
  readonly agents: readonly AgentConfig[] | undefined
  /** The ticked threads, in the order in which the menu takes them. Absent where rows have no ticks. */
  readonly selection?: ReadonlySet<string>
  /** Makes these the ticked threads. The menu takes off the ticks of what it has done. */
  readonly clearSelection?: (threadIds?: readonly string[]) => void
  /** Reads the rows again. */
  readonly onChanged: () => void
  readonly undoables?: Undoables
  /** The time of the newest message that the user was shown of a thread: what came later is not closed unseen. */
  readonly newestShown?: (threadId: string) => IsoTime | undefined
}

export interface MailRowMenu {
  /** `onOpen` is the screen's way to read this thread. */
  readonly openFor: (target: MailRowTarget, at: MenuAnchor, onOpen: () => void) => void
  /** Opens a chat about the row's mail beside it, unless Vesk is turned off. */
  readonly chatFor: (target: MailRowTarget, at: MenuAnchor) => void
  /** To be drawn once, anywhere in the screen. */
  readonly overlays: ReactNode
  readonly busy: boolean
  /** Closes what offers Undo where the screen has its own, and beside a row what offers to take that action back. */
  readonly closeUndo: (actionId?: string) => void
  /** It has a bar at the foot of the window, where the screen would have its own. */
  readonly feedbackVisible: boolean
}

/** By thread, for as long as the window lives: a task may be begun, and then looked up in another view. */
const begunTasks = new Map<string, NewTask>()

const NO_SELECTION: ReadonlySet<string> = new Set()

/** The menu of every row that stands for a mail, and all that comes of it. A screen has one for all its rows. */
export function useMailRowMenu(options: MailRowMenuOptions): MailRowMenu {
  const { agents, selection = NO_SELECTION, onChanged, undoables, newestShown } = options
  const runner = useRowMenu({ onChanged, undoables })
  const notice = useRowNotice(runner)
  const { failures } = useAgentFailures()
  const openRowChat = use(OpenRowChat)
  const [newTasks, setNewTasks] = useState<readonly MailRowPlace[]>([]) // none takes the place of what is being written
  const latest = useLatest(options)
  const isOn = (agent: string) => isAgentOn(agents, agent)

  /** What the user has ticked meanwhile stays ticked. */
  const untickDone = (threadIds: readonly string[], remainingIds: readonly string[]) => {
    const ticked = [...(latest.current?.selection ?? NO_SELECTION)]
    const left = ticked.filter((id) => !threadIds.includes(id) || remainingIds.includes(id))
    if (left.length < ticked.length) latest.current?.clearSelection?.(left)
  }
  const setToWork = (agent: MailAgent, threadIds: readonly string[]) =>
    runner.busyWhile(
      async (say) => {
        const onNext = (place: number) => say(workingOn(agent, place, threadIds.length))
        const { text, remainingIds } = await askAgentAboutAll(agent, threadIds, onNext)
        runner.report(text)
        untickDone(threadIds, remainingIds)
      },
      { note: workingOn(agent, 1, threadIds.length), agent },
    )
  const retry = (incidentId: string) => {
    notice.dropFailure()
    return runner.busyWhile(
      async () => {
        runner.report(retryText(await window.tolvane.retryFailedItems(incidentId)))
        sendWindowEvent('tolvane:agent-failure-change')
      },
      { note: 'Retrying pending items…' },
    )
  }
  const undo = (actionId: string) =>
    runner.busyWhile(async () => {
      await runner.takeBack([actionId])
      runner.report('Reversed')
    })
  const otherTasks = ({ target }: MailRowPlace, all: readonly MailRowPlace[]) =>
    all.filter((each) => each.target.threadId !== target.threadId)
  const openTask = (place: MailRowPlace) => setNewTasks((all) => [...otherTasks(place, all), place])
  const closeTask = (place: MailRowPlace) => {
    begunTasks.delete(place.target.threadId)
    setNewTasks((all) => otherTasks(place, all))
  }

  const add = async (place: MailRowPlace, task: NewTask) => {
    const write = (threadId: string) => addTask({ ...task, threadId })
    const outcome = await runner.run([place.target.threadId], write, () => `Added “${task.title}”`, {
      feedback: 'caller',
    })
    if (outcome.state === 'error') throw new Error(outcome.text) // the form says it, with all that was typed
    closeTask(place)
    notice.tell(place, 'task', outcome, REMOVE_TASK)
  }

  const chatFor: MailRowMenu['chatFor'] = ({ threadId, subject }, at) => {
    if (isOn('vesk')) openRowChat?.({ threadId, subject: subject || '(no subject)', at })
  }

  const openFor: MailRowMenu['openFor'] = (target, at, onOpen) => {
    const place = { target, at }
    const isSelected = selection.size > 1 && selection.has(target.threadId)
    const threadIds = isSelected ? [...selection] : [target.threadId]
    const times = new Map(threadIds.map((id) => [id, newestShown?.(id)])) // now: the rows may be read again meanwhile
    const shown = (id: string) => times.get(id)
    const incident = openFailureOf(failures, threadIds)
    const isBesideRow = (action: MailMenuActionId) =>
      mailActionDisplay(action, threadIds.length, at.element !== undefined) === 'attached'

    const carryOut = async ({ change, describe, explain }: ThreadChange) => {
      const { remainingTargetIds } = await runner.run(threadIds, (id) => change(id, shown(id)), describe, {
        explain: async (unchangedIds) => explain?.(unchangedIds, shown),
      })
      untickDone(threadIds, remainingTargetIds)
    }
    const mark = async (unread: boolean) => {
      const marking = unread ? MARK_UNREAD : CLEAR_UNREAD
      if (!isBesideRow(unread ? 'mark-unread' : 'mark-read')) return carryOut(marking)
      const outcome = await runner.run(threadIds, marking.change, marking.describe, { feedback: 'caller' })
      notice.tell(place, unread ? 'unread' : 'read', outcome)
    }
    const ask = (agent: MailAgent, action: MailMenuActionId) =>
      isBesideRow(action) ? notice.askAgentHere(place, agent, onOpen) : setToWork(agent, threadIds)

    const context: MailMenuContext = {
      count: threadIds.length,
      drafterEnabled: isOn('drafter'),
      taskerEnabled: isOn('tasker'),
      veskEnabled: isOn('vesk'),
      busy: runner.busy,
      recoveryIncidentId: incident?.id,
      recoveryCount: incident?.targetIds.length,
    }
    const items = buildMailMenu(target, context, {
      open: onOpen,
      draftReply: () => ask('drafter', 'draft'),
      openChat: openRowChat && (() => chatFor(target, at)),
      extractTasks: () => ask('tasker', 'extract-tasks'),
      newTask: () => openTask(place),
      retryFailedItems: () => incident && retry(incident.id),
      markUnread: mark,
      snooze: () => carryOut(SNOOZE),
      complete: () => carryOut(COMPLETE),
      hide: (hidden) => carryOut(hidden ? HIDE : RESTORE),
      undo,
    })
    runner.open(at, items)
  }

  return {
    openFor,
    chatFor,
    busy: runner.busy,
    closeUndo(actionId) {
      runner.closeUndo()
      if (actionId !== undefined) notice.closeUndo(actionId)
    },
    feedbackVisible: runner.feedbackVisible,
    overlays: (
      <>
        {runner.overlays}
        {notice.overlay}
        {newTasks.map((place) => (
          <NewTaskForm
            key={place.target.threadId}
            subject={place.target.subject}
            at={place.at}
            initial={begunTasks.get(place.target.threadId)}
            onWrite={(task) => begunTasks.set(place.target.threadId, task)}
            onSubmit={(task) => add(place, task)}
            onClose={() => closeTask(place)}
          />
        ))}
      </>
    ),
  }
}
