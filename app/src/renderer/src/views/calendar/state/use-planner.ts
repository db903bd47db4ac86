import { useState } from 'react'
import type { CalendarEntryView, CalendarRangeView } from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'
import { ipcErrorMessage } from '../../../ipc-error-message.ts'
import { addTask } from '../../../task-forms/add-task.ts'
import type { NewTask } from '../../../task-forms/NewTaskForm.tsx'
import { useTaskUndo } from '../../../tasks/use-task-undo.ts'
import { allEntries } from '../calendar-entries.ts'
import { formatDay } from '../calendar-model.ts'
import type { CalendarRange } from './use-calendar-range.ts'

/** An entry that waits for its day. */
export interface Planned {
  readonly entry: CalendarEntryView
  /**
   * What is on screen for as long as the entry's card is dragged. An answer that came meanwhile could take the card away, and
   * then nothing would tell that the drag is over.
   */
  readonly heldRange: CalendarRangeView | undefined
}

/** What the form for a new task begins with. */
export interface NewTaskPlan {
  readonly day: LocalDay
  /** The conversation that the task comes from. */
  readonly threadId?: string
  readonly title?: string
  readonly subject?: string
}

/** What the user plans here: which entry goes to which day, and new tasks. `onChanged` hears of all that was written. */
export function usePlanner({ range, move }: CalendarRange, onChanged: () => void) {
  const [planned, setPlanned] = useState<Planned | null>(null)
  const [newTask, setNewTask] = useState<NewTaskPlan | null>(null)
  const [announcement, announce] = useState('')
  const [failure, setFailure] = useState('')
  const { undo, ...undoBar } = useTaskUndo()

  const moveTask = async (entry: CalendarEntryView, taskId: string, day: LocalDay) => {
    const { title } = entry
    const fail = (why: string) => {
      setFailure(why)
      announce(`${title} could not be moved.`)
    }
    setFailure('')
    try {
      const actionId = await move(entry, taskId, day)
      if (actionId === null) return fail(`“${title}” is no longer available to reschedule.`)
      undoBar.offer({ actionId, what: `Moved “${title}” to ${formatDay(day)}.` })
      announce(`${title} moved to ${formatDay(day)}.`)
      onChanged()
    } catch (error) {
      fail(ipcErrorMessage(error))
    }
  }

  /** The planned entry goes to that day. */
  const place = (day: LocalDay) => {
    if (!planned) return
    setPlanned(null)
    const entry = latestOf(planned.entry, range)
    const { title, taskId, threadId } = entry
    if (entry.day === day) return announce(`${title} is already on ${day}.`)
    if (taskId !== null) return moveTask(entry, taskId, day)
    if (threadId === null) return
    setNewTask({ day, threadId, title, subject: title })
    announce(`Choose the owner before planning ${title} for ${day}.`)
  }

  return {
    planned,
    newTask,
    announcement,
    failure,
    undoBar,
    drag(entry: CalendarEntryView) {
      setPlanned({ entry, heldRange: range })
      announce(`Moving ${entry.title}. Choose a day.`)
    },
    plan(entry: CalendarEntryView) {
      setPlanned({ entry, heldRange: undefined })
      announce(`Planning ${entry.title}. Move to a day and activate its plus button, or press Escape to cancel.`)
    },
    endDrag: () => setPlanned(null),
    cancel() {
      setPlanned(null)
      announce('Calendar planning cancelled.')
    },
    /** Ignores a drag that began elsewhere. */
    drop(day: LocalDay) {
      if (planned?.heldRange) place(day)
    },
    /** The day's own button: the planned entry goes there, or a new task begins. */
    choose: (day: LocalDay) => (planned ? place(day) : setNewTask({ day })),
    openNewTask: (plan: NewTaskPlan) => setNewTask(plan),
    closeNewTask: () => setNewTask(null),
    async add(task: NewTask) {
      const actionId = await addTask({ ...task, threadId: newTask?.threadId })
      setNewTask(null)
      undoBar.offer({ actionId, what: `Added “${task.title}”.` })
      announce(task.dueAt ? `${task.title} added to ${formatDay(task.dueAt)}.` : `${task.title} added.`)
      onChanged()
    },
    async undo() {
      setFailure('')
      const resolution = await undo()
      if (resolution?.error) setFailure(resolution.error)
      if (!resolution?.changed) return
      announce('Calendar move reversed.')
      onChanged()
    },
    dropFailure: () => setFailure(''),
  }
}

/** It may have been moved, or its move undone, since it was chosen. */
function latestOf(entry: CalendarEntryView, range: CalendarRangeView | undefined): CalendarEntryView {
  return (range && allEntries(range).find(({ id }) => id === entry.id)) ?? entry
}
