import { Button } from '../components/Button.tsx'
import { Late } from '../components/Late.tsx'

export interface OpeningLineProps {
  /** Why the draft didn't open, or ''. */
  readonly error: string
  readonly onRetry: () => void
  readonly onClose?: () => void
}

export function OpeningLine({ error, onRetry, onClose }: OpeningLineProps) {
  if (!error) {
    return (
      <Late>
        <p className="composer__line" role="status">
          Opening draft…
        </p>
      </Late>
    )
  }
  return (
    <div className="composer__line">
      <p role="alert">{error}</p>
      <Button onClick={() => onRetry()}>Retry opening draft</Button>
      {onClose && <Button onClick={() => onClose()}>Close</Button>}
    </div>
  )
}
