import { type KeyboardEvent, type MouseEvent, type ReactNode, useId } from 'react'
import { createPortal } from 'react-dom'
import { Button } from '../../../components/Button.tsx'
import { useDialogFocus } from '../../../components/dialog/use-dialog-focus.ts'
import '../../../components/dialog/modal-layer.css'
import './MailDialog.css'

export interface MailDialogProps {
  readonly title: string
  readonly detail?: string
  /** Something is under way that the dialog has to wait for. Nothing closes it meanwhile. */
  readonly isBusy?: boolean
  /** What the user has chosen in it would be lost by a press beside it. */
  readonly holdsChoices?: boolean
  readonly onClose: () => void
  readonly children: ReactNode
}

/** A small question of the mail screen, over the whole window. No key pressed in it reaches the list or the reader. */
export function MailDialog({
  title,
  detail,
  isBusy = false,
  holdsChoices = false,
  onClose,
  children,
}: MailDialogProps) {
  const id = useId()
  const close = () => {
    if (!isBusy) onClose()
  }
  const { ref, onKeyDown } = useDialogFocus(close)
  const pressKey = (event: KeyboardEvent) => {
    event.stopPropagation()
    onKeyDown(event)
  }
  const pressBackdrop = (event: MouseEvent) => {
    if (event.target !== event.currentTarget) return
    event.preventDefault() // keeps the focus inside while the dialog stays
    if (!holdsChoices) close()
  }
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape and the close button do the same
    <div className="thread-modal-backdrop" onMouseDown={pressBackdrop}>
      <div
        ref={ref}
        className="mail-dialog"
        role="dialog"
        aria-modal="true"
        aria-labelledby={`${id}-title`}
        onKeyDown={pressKey}
      >
        <header className="mail-dialog__head">
          <h2 id={`${id}-title`}>{title}</h2>
          <Button disabled={isBusy} onClick={close}>
            Close
          </Button>
          {detail && <p>{detail}</p>}
        </header>
        {children}
      </div>
    </div>,
    document.body,
  )
}
