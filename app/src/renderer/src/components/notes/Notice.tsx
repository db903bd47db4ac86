import type { ReactNode } from 'react'
import './notes.css'

export interface NoticeProps {
  readonly action?: ReactNode
  readonly children: ReactNode
}

/** What has just happened. It is read out when the reader has finished its sentence. */
export function Notice({ action, children }: NoticeProps) {
  return (
    <div className="note note--notice" role="status">
      <div className="note__text">{children}</div>
      {action}
    </div>
  )
}
