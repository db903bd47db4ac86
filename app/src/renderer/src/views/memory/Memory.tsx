import type { StoreStatus } from '#shared/views/status.ts'
import { EmptyView } from '../EmptyView.tsx'

export interface MemoryProps {
  readonly status: StoreStatus | undefined
  readonly onRefresh: () => void
}

export function Memory(_: MemoryProps) {
  return (
    <EmptyView
      title="Memory"
      nothing="Nothing learned yet"
      detail="What the agents learn from your mail and your corrections is listed here for you to check."
    />
  )
}
