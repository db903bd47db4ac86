import { isAgentOn } from '../agents/is-agent-on.ts'
import { Agents } from '../views/agents/Agents.tsx'
import { Board } from '../views/board/Board.tsx'
import { Brief } from '../views/brief/Brief.tsx'
import { Calendar } from '../views/calendar/Calendar.tsx'
import { Connections } from '../views/connections/Connections.tsx'
import { ActivityLog } from '../views/log/ActivityLog.tsx'
import { Inbox } from '../views/mail/Inbox.tsx'
import { Memory } from '../views/memory/Memory.tsx'
import { Setup } from '../views/setup/Setup.tsx'
import { Tasks } from '../views/tasks/Tasks.tsx'
import { Triage } from '../views/triage/Triage.tsx'
import type { ChatFocusRequest } from '../window/chat-focus-request.ts'
import type { Chat, TaskView } from './chat/use-chat.ts'
import type { Navigation } from './navigation/use-navigation.ts'
import type { SystemStatus } from './status/use-system-status.ts'
import type { UpdateActions } from './updates/use-update-actions.ts'
import type { ViewRequests } from './use-view-requests.ts'

export interface ShownViewProps {
  readonly navigation: Navigation
  readonly system: SystemStatus
  readonly requests: ViewRequests
  readonly chat: Chat
  readonly updates: UpdateActions
  readonly onLayoutChange: () => void
  readonly onOpenWhatsNew: () => void
}

/** The one view on screen, with what the window around it has for it. */
export function ShownView({ navigation, system, requests, chat, updates, ...events }: ShownViewProps) {
  const { view, navigate } = navigation
  /** For every view, which takes of it what it wants. */
  const shared = {
    status: system.status,
    connection: system.connection,
    agents: system.agentConfigs,
    onRefresh: system.refresh,
    onNavigate: navigate,
  }
  const isVeskOn = isAgentOn(system.agentConfigs, 'vesk')
  const forMail = {
    ...shared,
    navigation: navigation.count,
    onRouteChange: navigation.setMailRouteFocus,
    onSearchTaken: requests.dropMailSearch,
    onSearchFocusHandled: requests.dropMailSearchFocus,
    onAskVesk: isVeskOn ? chat.askAboutThread : undefined,
  }
  const forTasks = (from: TaskView) => ({
    ...shared,
    returnToTask: chat.returnTo(from),
    onTaskReturned: chat.dropReturn,
    onAskVesk: (request: ChatFocusRequest) => chat.askAboutTask(from, request),
  })

  switch (view) {
    case 'mail':
      return (
        <Inbox
          {...forMail}
          routeFocus={navigation.mailRouteFocus}
          searchRequest={requests.mailSearch}
          searchFocusRequest={requests.mailSearchFocus}
        />
      )
    case 'drafts':
      return <Inbox {...forMail} initialDrafts />
    case 'brief':
      return <Brief {...shared} />
    case 'triage':
      return (
        <Triage
          {...shared}
          focus={navigation.triageFocus}
          threadInView={navigation.triageThread}
          navigation={navigation.count}
        />
      )
    case 'board':
      return <Board {...shared} />
    case 'tasks':
      return <Tasks {...forTasks('tasks')} focus={navigation.taskFocus} navigation={navigation.count} />
    case 'cal':
      return <Calendar {...forTasks('cal')} />
    case 'agents':
      return <Agents {...shared} />
    case 'memory':
      return <Memory {...shared} />
    case 'log':
      return <ActivityLog {...shared} />
    case 'settings':
      return (
        <Connections
          {...shared}
          {...events}
          info={system.info}
          update={system.update}
          updateActionError={updates.failure}
          updatePreparing={updates.isPreparing}
          updateInstalling={updates.isInstalling}
          onUpdateChange={updates.change}
          onDownloadUpdate={updates.download}
          onCancelUpdate={updates.cancel}
          onInstallUpdate={updates.install}
          focusUpdateRequest={requests.updateDetails}
          focusSignatureRequest={requests.signature}
        />
      )
    case 'setup':
      return <Setup {...shared} />
  }
}
