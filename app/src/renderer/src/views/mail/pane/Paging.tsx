import { Button } from '../../../components/Button.tsx'
import { PAGE_SIZE } from '../state/inbox-state.ts'
import './Paging.css'

export interface PagingProps {
  /** From 0. */
  readonly page: number
  readonly total: number
  /** The provider has more, so the total is only what is here. */
  readonly hasMore: boolean
  readonly onTurn: (page: number) => void
}

/** Nothing for a list of one page. */
export function Paging({ page, total, hasMore, onTurn }: PagingProps) {
  if (total <= PAGE_SIZE) return null
  const end = (page + 1) * PAGE_SIZE
  return (
    <footer className="paging">
      <Button disabled={page === 0} focusableWhenDisabled onClick={() => onTurn(page - 1)}>
        Previous
      </Button>
      <span>
        {page * PAGE_SIZE + 1}–{Math.min(total, end)} of {hasMore && 'about '}
        {total.toLocaleString()}
      </span>
      <Button disabled={end >= total} focusableWhenDisabled onClick={() => onTurn(page + 1)}>
        Next
      </Button>
    </footer>
  )
}
