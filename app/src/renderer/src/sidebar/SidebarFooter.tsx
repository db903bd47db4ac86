/*
 * Draws the foot of the sidebar: the state of the mailbox, then a row of icon buttons for the
 * fixed system views. The buttons come from one constant table, whose view name serves as key, as
 * icon name and as the argument of onNavigate. Nothing is kept here; what shows follows from the
 * props alone.
 */
import { color } from '@tolvane/ui/color.ts'
import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import { Dot } from '../components/Dot.tsx'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import type { Navigate, ViewId } from '../window/view-ids.ts'
import './SidebarFooter.css'

export interface SidebarFooterProps {
  readonly view: ViewId
  /** The one that was connected last, too. */
  readonly provider: MailProvider | undefined
  /**
   * Independent of `provider`: a provider with false here stands for a mailbox that needs a new
   * sign-in.
   */
  readonly isConnected: boolean
  readonly onNavigate: Navigate
}

/** Always there, whatever the user makes of the list above. Each has the icon of its view. */
const SYSTEM_LINKS = [
  { view: 'agents', label: 'Agents' },
  { view: 'memory', label: 'Memory' },
  { view: 'log', label: 'Activity log' },
  { view: 'settings', label: 'Connections' },
] as const

export function SidebarFooter({ view, provider, isConnected, onNavigate }: SidebarFooterProps) {
  // The buttons show just an icon, so the label has to be both their accessible name and their
  // tooltip. Undefined leaves aria-current off the buttons of the other views.
  return (
    <footer className="app-sidebar__footer">
      <MailboxStatus provider={provider} isConnected={isConnected} />
      <nav className="app-sidebar__system" aria-label="System">
        {SYSTEM_LINKS.map((link) => (
          <button
            key={link.view}
            type="button"
            className="app-sidebar__icon-button"
            data-item={link.view}
            aria-label={link.label}
            title={link.label}
            aria-current={link.view === view ? 'page' : undefined}
            onClick={() => onNavigate(link.view)}
          >
            <SidebarIcon name={link.view} />
          </button>
        ))}
      </nav>
    </footer>
  )
}

/**
 * Tells three states apart, though the visible text has one wording for both kinds of not
 * connected. The title and the colour of the dot carry the rest.
 */
function MailboxStatus({ provider, isConnected }: Pick<SidebarFooterProps, 'provider' | 'isConnected'>) {
  const service = providerLabel(provider)
  // With a provider the mailbox is known but can't be used; without one there is none to name.
  const lack = provider ? `${service} needs a new sign-in` : 'No mailbox connected'
  return (
    <div className="app-sidebar__mailbox" title={isConnected ? `${service} connected` : lack}>
      <Dot color={isConnected ? color.ok : color.waiting} />
      {isConnected ? (
        <span className="app-sidebar__mailbox-name">
          {service}
          <span className="screen-reader-only"> connected</span>
        </span>
      ) : (
        <span className="app-sidebar__mailbox-name">Not connected</span>
      )}
    </div>
  )
}
