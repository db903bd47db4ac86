import { type KeyboardEvent, useId, useLayoutEffect, useRef } from 'react'
import { Button } from './Button.tsx'
import './Confirmation.css'

export interface ConfirmationProps {
  /** What is read out as its name. */
  readonly label: string
  readonly question: string
  readonly confirm: string
  readonly cancel: string
  /** What had the focus when the question came up. */
  readonly opener: Element | null
  readonly onConfirm: () => void
  readonly onCancel: () => void
}

/** A question in the place where it came up. The safe answer has the focus, and Escape gives it. */
export function Confirmation({ label, question, confirm, cancel, opener, onConfirm, onCancel }: ConfirmationProps) {
  const cancelButton = useRef<HTMLButtonElement>(null)
  const questionId = useId()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another question asks for the focus anew
  useLayoutEffect(() => {
    cancelButton.current?.focus()
    return () => {
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus()
    }
  }, [question, opener])
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    onCancel()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the parts of a form
    <div
      className="confirmation"
      role="group"
      aria-label={label}
      aria-describedby={questionId}
      data-handles-escape="true"
      onKeyDown={press}
    >
      <p id={questionId}>{question}</p>
      <Button tone="danger" onClick={() => onConfirm()}>
        {confirm}
      </Button>
      <Button ref={cancelButton} onClick={() => onCancel()}>
        {cancel}
      </Button>
    </div>
  )
}
