import { Button } from '../../components/Button.tsx'
import { useFocusReturn } from '../../rows/use-focus-return.ts'
import '../../rows/list-end.css'

export interface MemoryFootProps {
  /** How many statements the tab has beside those that are shown. */
  readonly remaining: number
  readonly onLoadMore: (() => void) | null
}

/** Below a list that does not show all of its tab. */
export function MemoryFoot({ remaining, onLoadMore }: MemoryFootProps) {
  if (remaining <= 0) return null
  if (onLoadMore) return <MoreRow remaining={remaining} onLoad={onLoadMore} />
  return (
    <p className="pagination-limit-note">
      Showing the first 1,000 entries in this category. Use the category tabs to narrow the list.
    </p>
  )
}

function MoreRow({ remaining, onLoad }: { readonly remaining: number; readonly onLoad: () => void }) {
  return (
    <div ref={useFocusReturn()} className="load-more-row">
      <Button onClick={onLoad}>Load more memory</Button>
      {remaining.toLocaleString()} more in this category
    </div>
  )
}
