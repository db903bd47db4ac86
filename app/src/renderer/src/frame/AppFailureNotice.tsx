import { Button } from '../components/Button.tsx'
import './AppFailureNotice.css'

export interface AppFailureNoticeProps {
  readonly message: string
  readonly onRetry?: () => void
  readonly retryLabel?: string
}

/** What went wrong outside of any view. */
export function AppFailureNotice({ message, onRetry, retryLabel = 'Retry' }: AppFailureNoticeProps) {
  return (
    <p className="app-failure-notice" role="alert" aria-atomic="true">
      <span className="app-failure-notice__message">{message}</span>
      {onRetry && <Button onClick={() => onRetry()}>{retryLabel}</Button>}
    </p>
  )
}
