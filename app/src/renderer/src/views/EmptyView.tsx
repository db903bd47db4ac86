import { EmptyState } from '../components/EmptyState.tsx'
import { ViewHeader } from '../components/ViewHeader.tsx'

export interface EmptyViewProps {
  readonly title: string
  readonly nothing: string
  readonly detail: string
}

/** Stands in for a view that is still to be built. */
export function EmptyView({ title, nothing, detail }: EmptyViewProps) {
  return (
    <>
      <ViewHeader title={title} />
      <EmptyState title={nothing} detail={detail} />
    </>
  )
}
