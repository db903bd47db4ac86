import type { ReactNode } from 'react'
import './TransferGlyph.css'

export interface TransferGlyphProps {
  readonly shows: 'download' | 'done' | 'failed'
  /** In px. */
  readonly size: number
  /** Something arrives at this moment. */
  readonly isMoving?: boolean
}

/** How a download stands. Like every icon it is silent: the text beside it says the same. */
export function TransferGlyph({ shows, size, isMoving = false }: TransferGlyphProps) {
  return (
    <svg
      key={shows} // a new one is drawn anew
      className="transfer-glyph"
      data-moves={isMoving}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      aria-hidden="true"
      focusable="false"
    >
      {DRAWN[shows]}
    </svg>
  )
}

const DRAWN: Record<TransferGlyphProps['shows'], ReactNode> = {
  download: (
    <>
      <path className="transfer-glyph__arrow" d="M12 3.75v10.5M7.75 10.25L12 14.5l4.25-4.25" />
      <path d="M4.5 15.5v2.75a2 2 0 0 0 2 2h11a2 2 0 0 0 2-2V15.5" />
    </>
  ),
  done: <path className="transfer-glyph__check" pathLength={1} d="M5 12.75l4.75 4.75L19.25 7.5" />,
  failed: <path d="M12 5v8.75M12 18.4v.1" />,
}
