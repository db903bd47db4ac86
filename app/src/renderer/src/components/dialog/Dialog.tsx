import { type KeyboardEvent, type MouseEvent, type ReactNode, useId, useRef } from 'react'
import { pressOnce } from '../Button.tsx'
import { focusStops } from './focus-stops.ts'
import { useKeptDialog } from './kept-dialogs.ts'
import { LAYER_EXIT, ModalLayer } from './ModalLayer.tsx'
import { useExit } from './use-exit.ts'
import './Dialog.css'

export interface DialogProps {
  readonly title: string
  /** One faint line under the title. */
  readonly subtitle?: string
  /** The greatest width, in px. */
  readonly width?: number
  /** Asked before the dialog closes. It stays open after false and after a failure, which the owner tells the user. */
  readonly beforeClose?: () => boolean | Promise<boolean>
  /** Something is under way that the dialog has to wait for. Nothing closes it meanwhile, and it keeps its view. */
  readonly isBusy?: boolean
  /** What the user has written or chosen in it would be lost by a press beside it, or with its view. */
  readonly holdsChoices?: boolean
  /** Called once, when the exit is over. The owner removes the dialog then: until it does, all behind stays inert. */
  readonly onClose: () => void
  readonly children: ReactNode
}

/** A titled panel over the window. Keys pressed inside never reach what lies behind. */
export function Dialog(props: DialogProps) {
  const { title, subtitle, width = 460, beforeClose, isBusy = false, holdsChoices = false, onClose, children } = props
  const panel = useRef<HTMLDivElement>(null)
  const id = useId()
  const exit = useExit(LAYER_EXIT, 180, onClose)
  useKeptDialog(isBusy || holdsChoices)

  const isAsking = useRef(false)
  const requestClose = async () => {
    if (isBusy || exit.isClosing || isAsking.current) return
    isAsking.current = true
    const mayClose = !beforeClose || (await agrees(beforeClose))
    isAsking.current = false
    if (mayClose) exit.begin()
  }
  const pressBeside = (event: MouseEvent) => {
    event.preventDefault() // keeps the focus inside, should the dialog stay
    if (!holdsChoices) requestClose()
  }
  const pressKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return // an input method drops its word by it
    event.preventDefault()
    requestClose()
  }

  return (
    <ModalLayer
      panel={panel}
      exit={exit}
      takeFocus={() => panel.current && focusInto(panel.current)}
      onPressBeside={pressBeside}
      className="dialog-panel"
      style={{ maxWidth: width }}
      aria-labelledby={`${id}-title`}
      aria-describedby={subtitle ? `${id}-subtitle` : undefined}
      onKeyDown={pressKey}
    >
      <header className="thread-modal-head">
        <div className="dialog-titles">
          <h2 id={`${id}-title`} dir="auto">
            {title}
          </h2>
          {subtitle && <p id={`${id}-subtitle`}>{subtitle}</p>}
        </div>
        <button
          type="button"
          className="thread-modal-close"
          aria-label="Close"
          disabled={isBusy}
          onClick={requestClose}
          onKeyDown={pressOnce} // it may have the focus from the key that opened the dialog
        >
          ✕
        </button>
      </header>
      <div className="thread-modal-body dialog-body">{children}</div>
    </ModalLayer>
  )
}

function focusInto(panel: HTMLElement): void {
  if (!panel.contains(document.activeElement)) focusStops(panel)[0]?.focus()
  if (!panel.contains(document.activeElement)) panel.focus()
}

async function agrees(beforeClose: () => boolean | Promise<boolean>): Promise<boolean> {
  try {
    return await beforeClose()
  } catch {
    return false
  }
}
