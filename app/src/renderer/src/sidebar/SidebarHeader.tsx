/*
 * Draws the head of the sidebar: the brand with the account's address, and below it the buttons
 * for writing mail and for the palette. A button is drawn when its callback is given. Compose also
 * depends on the address, which decides whether it can be pressed.
 */
import logo from '@tolvane/ui/logo.svg'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { commandShortcutLabel, shortcutAria, shortcutLabel } from '../window/shortcuts.ts'
import './SidebarHeader.css'

export interface SidebarHeaderProps {
  readonly accountEmail: string | undefined
  /** Absent, like the next, while there is nothing that it would open. */
  readonly onCompose?: () => void
  readonly onOpenPalette?: () => void
}

/**
 * Without an address the account line reads "Not connected", and Compose is drawn but disabled, if
 * it is drawn at all.
 */
export function SidebarHeader({ accountEmail, onCompose, onOpenPalette }: SidebarHeaderProps) {
  // The wrapper of the buttons goes when both callbacks are absent, so no empty box is left in the
  // layout.
  return (
    <header className="app-sidebar__header">
      <div className="app-sidebar__brand">
        <img src={logo} width={40} height={30} alt="" aria-hidden="true" draggable={false} />
        <div className="app-sidebar__identity">
          <div className="app-sidebar__product">TolvaneMail</div>
          <div className="app-sidebar__account" title={accountEmail}>
            {accountEmail ?? 'Not connected'}
          </div>
        </div>
      </div>
      {(onCompose || onOpenPalette) && (
        <div className="app-sidebar__actions">
          {onCompose && <ComposeButton isConnected={accountEmail !== undefined} onClick={onCompose} />}
          {onOpenPalette && <PaletteButton onClick={onOpenPalette} />}
        </div>
      )}
    </header>
  )
}

/**
 * While it is disabled, its title says what is lacking instead of naming the shortcut.
 */
function ComposeButton({ isConnected, onClick }: { readonly isConnected: boolean; readonly onClick: () => void }) {
  // The callback is wrapped so that it gets no click event as an argument, which its type doesn't
  // mention.
  return (
    <button
      type="button"
      className="app-sidebar__compose"
      disabled={!isConnected}
      title={isConnected ? `New message · ${shortcutLabel('N')}` : 'Connect a mailbox to write mail'}
      aria-keyshortcuts={shortcutAria('N')}
      onClick={() => onClick()}
    >
      <SidebarIcon name="compose" size={15} />
      Compose
    </button>
  )
}

/**
 * It shows no text, so the shortcut is in the accessible name as well as in the title.
 */
function PaletteButton({ onClick }: { readonly onClick: () => void }) {
  return (
    <button
      type="button"
      className="app-sidebar__palette"
      title={`Commands and views · ${commandShortcutLabel()}`}
      aria-label={`Open commands and views (${commandShortcutLabel()})`}
      onClick={() => onClick()}
    >
      <SidebarIcon name="search" />
    </button>
  )
}
