import { type KeyboardEvent, useId, useLayoutEffect, useRef } from 'react'
import { Button } from '../../components/Button.tsx'
import './ConfirmRow.css'

export type ConfirmKind = 'discard' | 'retry' | 'close'

interface ConfirmCopy {
  readonly label: string
  readonly text: string
  readonly confirm: string
  readonly cancel: string
}

const CONFIRM_COPY: Readonly<Record<ConfirmKind, ConfirmCopy>> = {
  discard: { label: 'Confirm discard', text: 'Discard this draft?', confirm: 'Discard', cancel: 'Keep' },
  retry: {
    label: 'Confirm retry',
    text: 'Delivery could not be confirmed. Check Sent first; retrying may send a duplicate.',
    confirm: 'Retry anyway',
    cancel: 'Cancel',
  },
  close: {
    label: 'Confirm close without saving',
    text: 'Close without saving? What you typed since the last save is lost.',
    confirm: 'Close without saving',
    cancel: 'Keep editing',
  },
}

export interface ConfirmRowProps {
  readonly kind: ConfirmKind
  /** What had the focus when the question came up. */
  readonly opener: Element | null
  readonly onConfirm: () => void
  readonly onCancel: () => void
}

/** A question within the composer. The safe answer has the focus, and Escape gives it. */
export function ConfirmRow({ kind, opener, onConfirm, onCancel }: ConfirmRowProps) {
  const cancelButton = useRef<HTMLButtonElement>(null)
  const textId = useId()
  const { label, text, confirm, cancel } = CONFIRM_COPY[kind]
  // biome-ignore lint/correctness/useExhaustiveDependencies: another question asks for the focus anew
  useLayoutEffect(() => {
    cancelButton.current?.focus()
    return () => {
      if (opener instanceof HTMLElement && opener.isConnected) opener.focus()
    }
  }, [kind, opener])
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopPropagation()
    onCancel()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the parts of a form
    <div
      className="confirm-row"
      role="group"
      aria-label={label}
      aria-describedby={textId}
      data-handles-escape="true"
      onKeyDown={press}
    >
      <p id={textId}>{text}</p>
      <Button tone="danger" onClick={() => onConfirm()}>
        {confirm}
      </Button>
      <Button ref={cancelButton} onClick={() => onCancel()}>
        {cancel}
      </Button>
    </div>
  )
}
