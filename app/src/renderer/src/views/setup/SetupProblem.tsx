/*
 * Puts a message into an error note, followed by a button that calls onRetry; it keeps no state of
 * its own.
 */
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import './SetupProblem.css'

export interface SetupProblemProps {
  readonly message: string
  readonly onRetry: () => void
}

export function SetupProblem({ message, onRetry }: SetupProblemProps) {
  return (
    <ErrorNote>
      {message} <Button onClick={onRetry}>Retry loading setup</Button>
    </ErrorNote>
  )
}
