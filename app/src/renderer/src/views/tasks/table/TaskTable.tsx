import { memo } from 'react'
import type { TaskRowView } from '#shared/views/tasks.ts'
import { plural } from '../../../components/plural.ts'
import { SectionRule } from '../../../rows/SectionRule.tsx'
import { Table } from '../../../rows/Table.tsx'
import { dueLabel } from '../../../tasks/due-label.ts'
import { Now } from './DueCell.tsx'
import { Glossary } from './StatusChip.tsx'
import { TaskRow, type TaskRowActions } from './TaskRow.tsx'

export interface TaskTableProps {
  readonly label: string
  readonly rows: readonly TaskRowView[]
  readonly now: Date
  readonly on: TaskRowActions
}

/** Drawn again only when something in it may have changed. */
export const TaskTable = memo(function TaskTable({ label, rows, now, on }: TaskTableProps) {
  const pressing = rows.filter(({ dueAt, completedAt }) => completedAt === null && dueLabel(dueAt, now).urgent).length
  return (
    <>
      <SectionRule
        label={plural(rows.length, 'task')}
        note={pressing > 0 ? `${pressing} due today or overdue` : undefined}
      />
      <Now value={now}>
        <div className="steady-list__rows">
          <Table label={label}>
            {rows.map((task, place) => (
              <TaskRow key={task.id} task={task} last={place === rows.length - 1} on={on} />
            ))}
          </Table>
        </div>
      </Now>
      <Glossary rows={rows} />
    </>
  )
})
