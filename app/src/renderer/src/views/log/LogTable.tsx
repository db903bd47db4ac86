import { memo, useMemo } from 'react'
import type { ActivityItem } from '#shared/views/activity.ts'
import { useToday } from '../../hooks/use-today.ts'
import { Table } from '../../rows/Table.tsx'
import { LogRow, type LogRowActions } from './LogRow.tsx'
import { Undoing } from './UndoButton.tsx'

export interface LogTableProps {
  readonly entries: readonly ActivityItem[]
  /** The entry that is being taken back. */
  readonly undoing: string | null
  readonly on: LogRowActions
}

export const LogTable = memo(function LogTable({ entries, undoing, on }: LogTableProps) {
  const today = useToday()
  // biome-ignore lint/correctness/useExhaustiveDependencies: each day tells all times anew, and so each row is drawn anew
  const now = useMemo(() => new Date(), [today])
  return (
    <Undoing value={undoing}>
      <div className="steady-list__rows">
        <Table label="Actions">
          {entries.map((entry, place) => (
            <LogRow key={entry.id} entry={entry} now={now} last={place === entries.length - 1} on={on} />
          ))}
        </Table>
      </div>
    </Undoing>
  )
})
