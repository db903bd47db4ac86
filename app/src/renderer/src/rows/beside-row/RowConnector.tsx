import type { AnchoredChatBox } from './place-chat-at-row.ts'
import './RowConnector.css'

export interface RowConnectorProps {
  readonly box: AnchoredChatBox | null
  /** Says how high it lies: right behind its panel. */
  readonly className: string
}

/** Joins a panel to its row, unless they touch. */
export function RowConnector({ box, className }: RowConnectorProps) {
  if (!box?.connector) return null
  const style = { left: box.tailX - 1, ...box.connector }
  return <div className={`row-connector ${className}`} data-side={box.side} style={style} aria-hidden="true" />
}
