import { type KeyboardEvent, useMemo, useRef, useState } from 'react'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import { useToday } from '../../hooks/use-today.ts'
import { NewTaskForm } from '../../task-forms/NewTaskForm.tsx'
import { TaskUndoBar } from '../../tasks/TaskUndoBar.tsx'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import { useViewPrefs } from '../../window/use-view-prefs.ts'
import type { Navigate } from '../../window/view-ids.ts'
import type { TasksProps } from '../tasks/Tasks.tsx'
import { CalendarDays } from './CalendarDays.tsx'
import { CalendarToolbar } from './CalendarToolbar.tsx'
import type { CalendarActions } from './calendar-actions.ts'
import { type EntryList, listsOf } from './calendar-entries.ts'
import { calendarTitle, calendarWindow } from './calendar-model.ts'
import { goToDay } from './grid/day-keys.ts'
import { KindFilters } from './KindFilters.tsx'
import { useCalendarRange } from './state/use-calendar-range.ts'
import { usePlanner } from './state/use-planner.ts'
import { useTravel } from './state/use-travel.ts'
import { useEntryAccess } from './use-entry-access.tsx'
import './Calendar.css'

export interface CalendarProps extends TasksProps {
  readonly onNavigate: Navigate<'tasks' | 'triage'>
}

const ABOUT =
  'Tasks and follow-ups are planned here. Mail dates and snooze returns remain linked to their source thread. Nothing is sent automatically.'

/** The user's work by day. Tasks are planned here; what belongs to a mail stays with its mail. */
export function Calendar({ status, onRefresh, onNavigate, ...forTasks }: CalendarProps) {
  const { prefs, update } = useViewPrefs()
  const shown = prefs ?? DEFAULT_VIEW_PREFS
  const { calendarMode: mode, calendarKinds: kinds, calendarIncludeCompleted: includeCompleted } = shown
  const today = useToday()
  const travel = useTravel(mode, today)
  const { anchor, visit } = travel
  const days = useMemo(() => calendarWindow(anchor, mode), [anchor, mode])
  const { total, reversed } = status?.actionsToday ?? {}
  const elsewhere = useChangesElsewhere()
  const again = prefs ? [today, includeCompleted, total, reversed, elsewhere.count, ...kinds].join() : null
  const calendar = useCalendarRange({ ...days, visit, includeCompleted, again })
  const changed = () => {
    calendar.reload()
    onRefresh()
  }
  const planner = usePlanner(calendar, changed)
  const { planned, newTask, undoBar } = planner
  const range = planned?.heldRange ?? calendar.range
  const lists = useMemo(() => range && listsOf(range, kinds), [range, kinds])
  const { overlays, open, openMenu } = useEntryAccess(range, { ...forTasks, onChanged: changed })
  const { plan, drag, endDrag, drop, choose } = planner
  const on = useSteady<CalendarActions>({ open, openMenu, plan, drag, endDrag, drop, choose })

  const screen = useRef<HTMLDivElement>(null)
  useKeptFocus(screen, { lists: '.calendar-day__body, .planning-rail__cards' })
  const content = useRef<HTMLDivElement>(null)
  const [room, setRoom] = useState<number>()
  /** The days that come take the room of those that go, or the page would lose its place. */
  const go = (travelOn: () => void) => {
    setRoom(content.current?.offsetHeight)
    planner.dropFailure()
    travelOn()
  }

  const press = (event: KeyboardEvent<HTMLElement>) => {
    if (planned === null) return
    if (event.key === 'Escape') planner.cancel()
    else goToDay(event)
  }

  const failure = planner.failure || calendar.failure
  const title = calendarTitle(anchor, mode)
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: while something is planned, its keys mean the whole screen */}
      <div ref={screen} className="calendar" data-planning={planned !== null} onKeyDown={press} {...useDoubleClicks()}>
        <ViewHeader
          title="Calendar"
          meta={lists ? `${title} · ${countOf(lists.entries)}` : waitingLine(failure)}
          metaMore={ABOUT}
          actions={<Button onClick={() => planner.openNewTask({ day: today })}>New task</Button>}
        />
        <div className="calendar__bar">
          <CalendarToolbar
            mode={mode}
            onStep={(direction) => go(() => travel.step(direction))}
            onToday={() => go(travel.toToday)}
            onMode={(calendarMode) => {
              go(travel.turn)
              update({ calendarMode })
            }}
          />
          <div className="calendar__notes">
            {failure && (
              <ErrorNote>
                {failure}
                <Button onClick={() => go(calendar.reload)}>Retry loading Calendar</Button>
              </ErrorNote>
            )}
            <TaskUndoBar {...undoBar} onUndo={planner.undo} />
          </div>
        </div>
        <KindFilters {...{ kinds, includeCompleted, update }} />
        <div ref={content} style={{ minHeight: lists ? undefined : room }}>
          {lists && <CalendarDays key={visit} {...lists} {...{ days, today, mode, travel, planned, on, onNavigate }} />}
        </div>
        <p className="screen-reader-only" aria-live="polite">
          {planner.announcement}
        </p>
      </div>
      {overlays}
      {newTask && (
        <NewTaskForm
          subject={newTask.subject}
          initial={{ title: newTask.title, dueAt: newTask.day }}
          onSubmit={planner.add}
          onClose={planner.closeNewTask}
        />
      )}
    </>
  )
}

function countOf({ entries, total }: EntryList): string {
  return total > entries.length ? `${entries.length} of ${total} visible` : `${entries.length} visible`
}

function waitingLine(failure: string): string {
  return failure ? 'could not read the calendar' : 'reading TolvaneMail work…'
}
