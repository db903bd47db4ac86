import { useEffect, useRef } from 'react'
import { useDoubleClicks } from '../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../hooks/use-kept-focus.ts'
import { tellOtherWindows } from '../hooks/use-window-return.ts'
import { DraftEditor, type DraftEditorProps } from './DraftEditor.tsx'
import { useComposeDraft } from './draft/use-compose-draft.ts'
import { OpeningLine } from './OpeningLine.tsx'
import { SentLine } from './SentLine.tsx'
import { useSendCapability } from './use-send-capability.ts'
import './Composer.css'

/** Long enough to read where it went. */
const SENT_SHOWN_MS = 1500

export interface ComposerProps extends Pick<DraftEditorProps, 'autoFocus'> {
  readonly draftId: string
  /** It is the whole window, and closes it when it is done. */
  readonly popout?: boolean
  /** A higher number brings the caret into a draft that is open already. */
  readonly focusKey?: number
  /** The composer is to go. */
  readonly onClose?: () => void
  /** Something was stored: whoever lists the draft reads it again. */
  readonly onChanged?: () => void
  /** Once, with the line that says when the draft was sent and to whom. */
  readonly onSent?: (line: string) => void
  /** The thread has gone on since an agent wrote the draft. */
  readonly onOvertaken?: () => void
}

/** The one place where a draft is written, whoever began it. */
export function Composer(props: ComposerProps) {
  const { draftId, popout = false, autoFocus, focusKey = 0, onClose, onChanged, onSent, onOvertaken } = props
  const compose = useComposeDraft(draftId, { onChanged, onSent })
  const capability = useSendCapability()
  const section = useRef<HTMLElement>(null)
  useKeptFocus(section)
  const clicks = useDoubleClicks() // the next file moves up when one is removed
  const { draft } = compose
  const isSent = draft?.state === 'sent'
  const isLine = draft ? isSent : compose.error !== '' // while it opens, it has the height that it will need
  const state = draft?.state
  useEffect(() => {
    if (popout && state) tellOtherWindows(`${draftId} ${state}`)
  }, [popout, draftId, state])
  useEffect(() => {
    if (!popout || !isSent) return
    const timer = setTimeout(() => window.close(), SENT_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [popout, isSent])
  return (
    <section
      ref={section}
      className="composer"
      aria-label="Email composer"
      data-popout={popout}
      data-lines={isLine ? 'one' : 'many'}
      tabIndex={isSent ? -1 : undefined}
      {...clicks}
    >
      {!draft && <OpeningLine error={compose.error} onRetry={compose.load} onClose={onClose} />}
      {draft && isSent && <SentLine draft={draft} onClose={popout ? undefined : onClose} />}
      {draft && !isSent && (
        <DraftEditor
          draft={draft}
          compose={compose}
          capability={capability}
          popout={popout}
          autoFocus={autoFocus}
          focusKey={focusKey}
          onOvertaken={onOvertaken}
          close={() => (popout ? window.close() : onClose?.())}
        />
      )}
    </section>
  )
}
