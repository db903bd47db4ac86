import type { Ref } from 'react'
import type { IsoTime } from '#shared/views/values.ts'
import { Button } from '../../components/Button.tsx'
import { useTicker } from '../../window/agent-runs/use-ticker.ts'
import { undoClickAllowed } from '../rules/send-rules.ts'

const TICK_MS = 50

export interface UndoSendButtonProps {
  /** When the background process sends the draft. */
  readonly sendNotBefore: IsoTime | null
  /** When this composer has queued it, in milliseconds. Null when another one did. */
  readonly queuedAt: number | null
  readonly buttonRef: Ref<HTMLButtonElement>
  readonly onUndo: () => void
}

/** Counts down by itself, so that nothing else is drawn twenty times a second. */
export function UndoSendButton({ sendNotBefore, queuedAt, buttonRef, onUndo }: UndoSendButtonProps) {
  const now = useTicker(sendNotBefore !== null, TICK_MS)
  const remainingMs = sendNotBefore === null ? 0 : Math.max(0, Date.parse(sendNotBefore) - now)
  return (
    <Button
      ref={buttonRef}
      onClick={({ detail }) => {
        if (undoClickAllowed({ detail, now: Date.now(), queuedAt })) onUndo()
      }}
    >
      Undo send · {(remainingMs / 1000).toFixed(1)}s
    </Button>
  )
}
