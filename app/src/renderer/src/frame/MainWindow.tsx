import { useState } from 'react'
import { isAgentOn } from '../agents/is-agent-on.ts'
import { Sidebar } from '../sidebar/Sidebar.tsx'
import { OPEN_SIGNATURE_EVENT, useWindowEvent } from '../window/window-events.ts'
import { ChatLauncher } from './chat/ChatLauncher.tsx'
import { useChat } from './chat/use-chat.ts'
import { useAppCommands } from './commands/use-app-commands.ts'
import { focusOf } from './navigation/navigation.ts'
import { useNavigation } from './navigation/use-navigation.ts'
import { CommandPalette } from './palette/CommandPalette.tsx'
import { queueDepth, sidebarCounts } from './status/sidebar-counts.ts'
import { useSystemStatus } from './status/use-system-status.ts'
import { LiveStatusBar } from './status-bar/LiveStatusBar.tsx'
import { UnsentMail } from './UnsentMail.tsx'
import { UpdateNotice } from './updates/UpdateNotice.tsx'
import { UpdateReadyToast } from './updates/UpdateReadyToast.tsx'
import { useReturnToWork } from './updates/use-return-to-work.ts'
import { useUpdateActions } from './updates/use-update-actions.ts'
import { useWhatsNew } from './updates/use-whats-new.ts'
import { WhatsNewDialog } from './updates/WhatsNewDialog.tsx'
import { useNewMessage } from './use-new-message.ts'
import { usePalette } from './use-palette.ts'
import { useViewRequests } from './use-view-requests.ts'
import { ViewArea } from './ViewArea.tsx'
import './MainWindow.css'

/** Sidebar, status strip and one view. Here all that these want of each other comes together. */
export function MainWindow() {
  const system = useSystemStatus()
  const { connection, counts, info, update, agentConfigs, refresh } = system
  const navigation = useNavigation(connection !== undefined && !connection.account)
  const { view, navigate } = navigation
  const requests = useViewRequests(view, navigate)
  const updates = useUpdateActions(update, system.setUpdate)
  const chat = useChat(view)
  const palette = usePalette()
  const newMessage = useNewMessage()
  const [layoutRevision, setLayoutRevision] = useState(0)
  const hasReturned = useReturnToWork(info?.version, connection, navigation)
  const whatsNew = useWhatsNew(info?.version, hasReturned === false)

  useWindowEvent(OPEN_SIGNATURE_EVENT, requests.openSignature)
  useAppCommands({
    inMail: view === 'mail',
    onNewMessage() {
      palette.close() // the message's window would open behind it
      newMessage.start()
    },
    onSearchMail(mustNavigate) {
      if (mustNavigate) navigate('mail')
      requests.focusMailSearch()
    },
  })

  return (
    <div className="app-shell">
      <Sidebar
        view={view}
        focus={focusOf(navigation)}
        onNavigate={navigate}
        counts={sidebarCounts(system)}
        routes={system.routes}
        accountEmail={connection?.account?.email}
        provider={connection?.provider}
        needsSignIn={connection?.sync.requiresReconnect}
        onOpenPalette={palette.open}
        onCompose={newMessage.start}
        revision={layoutRevision}
        unsentMail={<UnsentMail view={view} onNavigate={navigate} />}
        updateNotice={
          <UpdateNotice update={update} error={updates.failure} onViewDetails={requests.openUpdateDetails} />
        }
      />
      <CommandPalette
        {...system}
        open={palette.isOpen}
        onClose={palette.close}
        veskEnabled={isAgentOn(agentConfigs, 'vesk')}
        onNavigate={navigate}
        onRefresh={refresh}
        onNewMessage={newMessage.start}
        onAskVesk={() => chat.setOpen(true)}
        onSearchMail={requests.searchMail}
      />
      <div className="app-column">
        <LiveStatusBar
          connection={connection}
          queueDepth={queueDepth(counts)}
          update={update}
          version={info?.version}
          agents={agentConfigs}
          failureCount={system.agentFailureCount}
          onNavigate={navigate}
          rightAction={<ChatLauncher agents={agentConfigs} chat={chat} />}
        />
        <ViewArea
          key={String(hasReturned === true)} // the view takes from the time before the restart what is for it
          {...{ navigation, system, requests, chat, updates, newMessage }}
          onLayoutChange={() => setLayoutRevision((last) => last + 1)}
          onOpenWhatsNew={whatsNew.open}
        />
      </div>
      {info && whatsNew.notes && <WhatsNewDialog info={info} notes={whatsNew.notes} onClose={whatsNew.close} />}
      <UpdateReadyToast update={update} detailsOpen={view === 'settings'} onView={requests.openUpdateDetails} />
    </div>
  )
}
