import { Button } from '../../components/Button.tsx'
import { Segments } from '../../components/Segments.tsx'
import type { CalendarMode } from './calendar-model.ts'
import './CalendarToolbar.css'

export interface CalendarToolbarProps {
  readonly mode: CalendarMode
  readonly onStep: (direction: 1 | -1) => void
  readonly onToday: () => void
  /** Not for the mode that is shown already. */
  readonly onMode: (mode: CalendarMode) => void
}

const MODES = [
  ['month', 'Month'],
  ['week', 'Week'],
] as const

export function CalendarToolbar({ mode, onStep, onToday, onMode }: CalendarToolbarProps) {
  return (
    <div className="calendar-toolbar" role="toolbar" aria-label="Calendar controls">
      <Button title={`Previous ${mode}`} onClick={() => onStep(-1)}>
        ← Previous
      </Button>
      <Button onClick={onToday}>Today</Button>
      <Button title={`Next ${mode}`} onClick={() => onStep(1)}>
        Next →
      </Button>
      <Segments label="Calendar view" options={MODES} active={mode} onChoose={onMode} />
    </div>
  )
}
