import { type ComponentProps, type CSSProperties, type RefObject, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'
import type { AnchoredChatBox } from '../rows/beside-row/place-chat-at-row.ts'
import { RowConnector } from '../rows/beside-row/RowConnector.tsx'
import { useBoxAtRow } from '../rows/beside-row/use-box-at-row.ts'
import { useTabFromRow } from '../rows/beside-row/use-tab-from-row.ts'
import './PanelFrame.css'

/** Beside the row that it was opened on, or in the corner of the window. */
export type ChatPlacement = MenuAnchor | 'docked'

export interface PanelFrameProps extends ComponentProps<'div'> {
  readonly panel: RefObject<HTMLDivElement | null>
  readonly placement: ChatPlacement
  /** There is no place beside the row any more. */
  readonly onNoPlace: () => void
}

/** Less is no room for a conversation. In px, and the style sheet's too. */
const LEAST_HEIGHT = 360

/** Where the panel stands. What is in it isn't drawn again while it follows its row. */
export function PanelFrame({ panel, placement, onNoPlace, children, ...attributes }: PanelFrameProps) {
  const isDocked = placement === 'docked'
  const row = isDocked ? null : placement.element
  const box = useBoxAtRow({ row, panel, leastHeight: LEAST_HEIGHT, onNoPlace })
  useTabFromRow(row instanceof HTMLElement ? row : undefined, panel)
  useLayoutEffect(() => {
    row?.setAttribute('data-chat-anchor', 'true')
    return () => row?.removeAttribute('data-chat-anchor')
  }, [row])

  const place = !isDocked && box ? placeStyle(box) : undefined
  return createPortal(
    <>
      {!isDocked && <RowConnector box={box} className="chat-panel-connector" />}
      <div
        {...attributes}
        ref={panel}
        className="chat-panel"
        style={place}
        data-placement={isDocked ? 'docked' : 'anchored'}
        data-side={isDocked ? 'docked' : box?.side}
        data-ready={isDocked || box !== null}
      >
        {children}
      </div>
    </>,
    document.body,
  )
}

function placeStyle({ top, left, tailX, maxHeight }: AnchoredChatBox): CSSProperties {
  const tail = { '--tail': `${tailX - left}px` }
  // Not by a variable, as the tail is: with each scroll all that is in the panel would be styled anew.
  return { top, left, maxHeight: `min(${maxHeight}px, 560px, 78vh)`, ...tail }
}
