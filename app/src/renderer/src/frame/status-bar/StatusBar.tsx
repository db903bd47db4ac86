/*
 * Draws the strip of status buttons, with hidden live regions for screen readers beneath it. The
 * facts go through statusItems for the visible labels and through statusAnnouncements for the
 * spoken ones, so the two can be worded differently. A press on an item hands its view to
 * onNavigate.
 */
import type { ReactNode } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { Dot } from '../../components/Dot.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useTicker } from '../../window/agent-runs/use-ticker.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { statusAnnouncements } from './status-announcements.ts'
import { type StatusFacts, type StatusItem, statusItems, versionItem } from './status-items.ts'
import './StatusBar.css'

export interface StatusBarProps extends StatusFacts {
  readonly update: UpdateState | undefined
  readonly version: string | undefined
  readonly onNavigate: Navigate
  /** A small control of the whole application. */
  readonly rightAction?: ReactNode
}

/** Says in every view whether the unattended work is healthy. */
export function StatusBar(props: StatusBarProps) {
  const { connection, working, update, version, onNavigate, rightAction } = props
  // True only while there is a run to show, the one item whose label is given the time.
  const now = useTicker(working !== undefined)
  const clicks = useDoubleClicks() // the items move up when the one for Vesk goes
  // Stands below the hooks because React needs the same hooks in every render. Without a
  // connection but with a rightAction the strip still appears, holding that control alone: the
  // items and the version both wait for the connection.
  if (!connection && !rightAction) return null
  const draw = (item: StatusItem) => <Item key={item.id} item={item} onClick={() => onNavigate(item.view)} />
  return (
    <div className="status-bar" {...clicks}>
      <div className="status-bar__row">
        {connection && statusItems(props, now).map(draw)}
        <div className="status-bar__right">
          {connection && version && draw(versionItem(version))}
          {rightAction}
        </div>
      </div>
      <div className="screen-reader-only">
        {Object.entries(statusAnnouncements(connection, working, update)).map(([name, text]) => (
          // A region for each, so that a change of one doesn't repeat the others
          <p key={name} role="status" aria-live="polite" aria-atomic="true">
            {text}
          </p>
        ))}
      </div>
    </div>
  )
}

function Item({ item, onClick }: { readonly item: StatusItem; readonly onClick: () => void }) {
  return (
    <button type="button" className="status-item" data-status={item.id} title={item.tooltip} onClick={onClick}>
      {item.dot && <Dot color={item.dot} />}
      <span className="status-item__label">{item.label}</span>
    </button>
  )
}
