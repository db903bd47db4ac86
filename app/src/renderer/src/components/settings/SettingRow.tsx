import type { ReactNode } from 'react'
import './SettingRow.css'

export interface SettingRowProps {
  readonly title: string
  readonly detail?: string
  /** No rule below. */
  readonly last?: boolean
  /** The row's control, as a rule a `Toggle`. */
  readonly children: ReactNode
}

/** One line of a list of settings. The border around the list is its owner's. */
export function SettingRow({ title, detail, last = false, children }: SettingRowProps) {
  return (
    <div className="setting-row" data-last={last}>
      <div className="setting-row__text">
        <div className="setting-row__title">{title}</div>
        {detail && <div className="setting-row__detail">{detail}</div>}
      </div>
      {children}
    </div>
  )
}
