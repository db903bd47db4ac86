import type { TaskRowView, TaskStatus } from '#shared/views/tasks.ts'
import { Pill } from '../../../components/Pill.tsx'
import { STATUS } from './task-status.ts'
import './Glossary.css'

export function StatusChip({ status }: { readonly status: TaskStatus }) {
  const { label, tone, note } = STATUS[status]
  return (
    <Pill tone={tone} title={note}>
      {label}
    </Pill>
  )
}

/** What the states mean that are on screen and don't explain themselves. */
export function Glossary({ rows }: { readonly rows: readonly TaskRowView[] }) {
  const statuses = [...new Set(rows.map(({ status }) => status))].filter((status) => STATUS[status].note)
  if (statuses.length === 0) return null
  return (
    <ul className="task-glossary">
      {statuses.map((status) => (
        <li key={status}>
          <StatusChip status={status} />
          {STATUS[status].note}
        </li>
      ))}
    </ul>
  )
}
