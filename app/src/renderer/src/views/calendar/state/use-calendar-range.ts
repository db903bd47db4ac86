import { useMemo, useState } from 'react'
import type { CalendarEntryView, CalendarRangeView } from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'
import { useLoaded } from '../../../hooks/use-loaded.ts'
import { type CalendarWindow, moveDueToDay } from '../calendar-model.ts'
import { optimisticMove, type TaskMove } from './optimistic-move.ts'

export interface ShownDays extends Pick<CalendarWindow, 'startDay' | 'endDay'> {
  /** Another number reads the same days from nothing. */
  readonly visit: number
  readonly includeCompleted: boolean
  /** Another text reads them again. Null reads nothing yet. */
  readonly again: string | null
}

export interface CalendarRange {
  /** Undefined until it has been read. */
  readonly range: CalendarRangeView | undefined
  /** Why the last read failed, or ''. */
  readonly failure: string
  readonly reload: () => void
  /**
   * Gives the journal entry, or null when the task is gone. Until the store has answered, the card stands on its new day.
   */
  readonly move: (entry: CalendarEntryView, taskId: string, day: LocalDay) => Promise<string | null>
}

interface PendingMove extends TaskMove {
  /** The store has made it. The next read knows of it. */
  readonly isWritten: boolean
}

interface ReadRange {
  readonly range: CalendarRangeView
  readonly knows: readonly PendingMove[]
}

/**
 * What stands on the days that are shown. The moves under way are laid over what was read last, each until a read has begun
 * after it was written. So none of them can be lost in an answer from before it, and one that fails leaves no trace.
 */
export function useCalendarRange({ startDay, endDay, visit, includeCompleted, again }: ShownDays): CalendarRange {
  const [moves, setMoves] = useState<readonly PendingMove[]>([])
  const read = async (): Promise<ReadRange> => {
    const knows = moves.filter(({ isWritten }) => isWritten)
    return { knows, range: await window.tolvane.calendarRange({ startDay, endDay, includeCompleted }) }
  }
  const loaded = useLoaded(again === null ? null : `${startDay} ${endDay} ${visit}`, read, again ?? '')
  const last = loaded.value
  const range = useMemo(
    () => last && moves.filter((move) => !last.knows.includes(move)).reduce(optimisticMove, last.range),
    [last, moves],
  )
  return {
    range,
    failure: loaded.message,
    reload: loaded.reload,
    async move(entry, taskId, day) {
      const move = { entry, day, dueAt: moveDueToDay(entry.dueAt, day), isWritten: false }
      const end = (written: readonly PendingMove[]) => {
        setMoves((pending) => pending.flatMap((each) => (each === move ? written : [each])))
        loaded.reload()
      }
      setMoves((pending) => [...pending.filter((each) => !last?.knows.includes(each)), move])
      try {
        const actionId = await window.tolvane.setTaskDue(taskId, move.dueAt)
        end(actionId === null ? [] : [{ ...move, isWritten: true }])
        return actionId
      } catch (error) {
        end([])
        throw error
      }
    },
  }
}
