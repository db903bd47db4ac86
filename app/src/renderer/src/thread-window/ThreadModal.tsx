import { type ReactNode, useCallback, useId, useRef, useState } from 'react'
import { LAYER_EXIT, ModalLayer } from '../components/dialog/ModalLayer.tsx'
import { useExit } from '../components/dialog/use-exit.ts'
import { useLayerEscape } from '../components/dialog/use-layer-escape.ts'
import { ThreadReader } from '../thread/ThreadReader.tsx'
import { ThreadDock } from '../thread-dock/ThreadDock.tsx'
import './ThreadModal.css'

export interface ThreadModalProps {
  readonly threadId: string
  readonly subject: string
  /** The message that the list shows the thread by. See `answeredMessage`. */
  readonly listedId?: string
  /** One line under the subject, such as sender and date. */
  readonly meta?: string
  /** Why the thread matters. */
  readonly detail?: ReactNode
  /** The draft that the user has come for. */
  readonly openDraftId?: string
  /** Called once, when the exit is over. The owner removes the window then. */
  readonly onClose: () => void
  /** Something in the window was written to the store: the list behind may say otherwise. */
  readonly onChanged?: () => void
}

/** A conversation over the screen that lists it, to be read and answered there. The screen keeps its place. */
export function ThreadModal(props: ThreadModalProps) {
  const { threadId, subject, listedId, meta, detail, openDraftId, onClose, onChanged } = props
  const panel = useRef<HTMLDivElement>(null)
  const messages = useRef<HTMLDivElement>(null)
  const id = useId()
  const [revision, setRevision] = useState(0)
  const readAgain = useCallback(() => setRevision((last) => last + 1), [])
  const exit = useExit(LAYER_EXIT, 180, onClose)
  useLayerEscape(panel, true, exit.begin)
  return (
    <ModalLayer
      panel={panel}
      exit={exit}
      takeFocus={() => messages.current?.focus()} // the arrow keys scroll them
      onPressBeside={exit.begin}
      className="thread-window"
      aria-labelledby={id}
      data-thread-modal="true"
    >
      <header className="thread-modal-head">
        <div className="thread-window__about">
          <h2 id={id} className="selectable" dir="auto">
            {subject}
          </h2>
          {meta && <p>{meta}</p>}
          {detail && (
            <aside className="thread-window__why" aria-label="Why this matters">
              <span>Why this matters</span>
              <div className="selectable">{detail}</div>
            </aside>
          )}
        </div>
        <button
          type="button"
          className="thread-modal-close"
          aria-label="Close the thread"
          title="Close · Esc"
          onClick={exit.begin}
        >
          ×
        </button>
      </header>
      <div ref={messages} className="thread-window__messages" tabIndex={-1}>
        <div className="thread-window__column">
          <ThreadReader threadId={threadId} revision={revision} />
        </div>
      </div>
      <ThreadDock
        {...{ threadId, listedId, openDraftId, onChanged }}
        commandTarget={!exit.isClosing}
        home={messages}
        onUnseen={readAgain}
      />
    </ModalLayer>
  )
}
