import type { AgentConfig } from '#shared/views/agents.ts'
import type { AppInfo } from '#shared/views/status.ts'
import type { UpdateState } from '#shared/views/updates.ts'
import type { ChatFocusRequest } from '../window/chat-focus-request.ts'
import type { Navigate } from '../window/view-ids.ts'
import type { Known } from './status/read-system.ts'

/**
 * What the frame hosts and nobody has built yet. Each draws nothing. Whoever builds one takes over its props, deletes it
 * here and has the frame import theirs.
 */

export interface CommandPaletteProps
  extends Pick<Known, 'status' | 'counts' | 'taskCounts' | 'draftCounts' | 'hasBriefToday'> {
  readonly open: boolean
  readonly onClose: () => void
  readonly veskEnabled: boolean
  readonly onNavigate: Navigate
  readonly onRefresh: () => void
  readonly onAskVesk: () => void
  readonly onSearchMail: (query: string) => void
  readonly onNewMessage: () => void
}

export function CommandPalette(_: CommandPaletteProps) {
  return null
}

export interface ChatLauncherProps {
  readonly agents: readonly AgentConfig[] | undefined
  readonly open: boolean
  readonly request: ChatFocusRequest | undefined
  readonly onOpenChange: (open: boolean) => void
  readonly onChanged: () => void
}

export function ChatLauncher(_: ChatLauncherProps) {
  return null
}

export interface UpdateNoticeProps {
  readonly update: UpdateState | undefined
  /** Why the user's last action on it failed, or ''. */
  readonly error: string
  readonly onViewDetails: () => void
}

export function UpdateNotice(_: UpdateNoticeProps) {
  return null
}

export interface UpdateReadyToastProps {
  readonly update: UpdateState | undefined
  /** The user is looking at the update's details already. */
  readonly detailsOpen: boolean
  readonly onView: () => void
}

export function UpdateReadyToast(_: UpdateReadyToastProps) {
  return null
}

export interface UpdateRestartGuardProps {
  /** The address of the connected mailbox. */
  readonly accountId: string | undefined
}

export function UpdateRestartGuard(_: UpdateRestartGuardProps) {
  return null
}

export interface WhatsNewProps {
  readonly info: AppInfo | undefined
  /** The user asks for the notes of this version. It also opens by itself, once after each update. */
  readonly open: boolean
  readonly onClose: () => void
}

export function WhatsNew(_: WhatsNewProps) {
  return null
}
