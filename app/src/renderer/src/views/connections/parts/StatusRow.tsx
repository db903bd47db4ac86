import type { ReactNode } from 'react'
import { Dot } from '../../../components/Dot.tsx'
import './StatusRow.css'

export interface StatusRowProps {
  /** Of the dot: whether it is well, or needs the user. */
  readonly color: string
  readonly title: ReactNode
  readonly detail?: ReactNode
  /** The buttons. */
  readonly children?: ReactNode
}

/** Something that is connected, or could be: how it stands, and what can be done about it. */
export function StatusRow({ color, title, detail, children }: StatusRowProps) {
  return (
    <div className="status-row">
      <Dot color={color} />
      <div className="status-row__text">
        <div className="status-row__title">{title}</div>
        {detail && <div className="status-row__detail selectable">{detail}</div>}
      </div>
      {children && <div className="status-row__buttons">{children}</div>}
    </div>
  )
}
