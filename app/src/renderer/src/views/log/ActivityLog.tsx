import type { StoreStatus } from '#shared/views/status.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface ActivityLogProps {
  readonly status: StoreStatus | undefined
  readonly onRefresh: () => void
}

export function ActivityLog(_: ActivityLogProps) {
  return (
    <EmptyView
      title="Activity log"
      nothing="Nothing has happened yet"
      detail="Everything that you and the agents do is listed here, with a way back where there is one."
    />
  )
}
