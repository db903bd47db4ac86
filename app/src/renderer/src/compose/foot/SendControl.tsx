import type { Ref } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { Button } from '../../components/Button.tsx'
import { shortcutLabel } from '../../window/shortcuts.ts'
import { UndoSendButton } from './UndoSendButton.tsx'

export interface SendControlProps {
  readonly draft: Pick<ComposeDraftView, 'state' | 'sendNotBefore'>
  readonly queuedAt: number | null
  readonly undoRef: Ref<HTMLButtonElement>
  readonly disabled: boolean
  readonly onSend: () => void
  readonly onUndo: () => void
}

/** Send, and what takes its place while the draft is on its way. Each is an element of its own, for the focus to move. */
export function SendControl({ draft, queuedAt, undoRef, disabled, onSend, onUndo }: SendControlProps) {
  const { state, sendNotBefore } = draft
  if (state === 'queued') {
    return (
      <UndoSendButton
        key="undo"
        buttonRef={undoRef}
        sendNotBefore={sendNotBefore}
        queuedAt={queuedAt}
        onUndo={onUndo}
      />
    )
  }
  if (state === 'sending') {
    return (
      <Button key="sending" disabled focusableWhenDisabled>
        Sending…
      </Button>
    )
  }
  const isRetry = state === 'send_unknown'
  return (
    <Button
      key="send"
      tone={isRetry ? 'default' : 'primary'}
      title={isRetry ? 'Check Sent before retrying' : `Send · ${shortcutLabel('Enter')}`}
      disabled={disabled}
      focusableWhenDisabled
      onClick={() => onSend()}
    >
      {isRetry ? 'Retry send…' : 'Send'}
    </Button>
  )
}
