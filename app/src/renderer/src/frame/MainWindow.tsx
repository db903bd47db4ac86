import { useState } from 'react'
import { Sidebar } from '../sidebar/Sidebar.tsx'
import { HAS_PALETTE } from '../window/to-come.ts'
import { OPEN_SIGNATURE_EVENT, useWindowEvent } from '../window/window-events.ts'
import { useChat } from './chat/use-chat.ts'
import { useAppCommands } from './commands/use-app-commands.ts'
import { useNavigation } from './navigation/use-navigation.ts'
import { queueDepth, sidebarCounts } from './status/sidebar-counts.ts'
import { useSystemStatus } from './status/use-system-status.ts'
import { LiveStatusBar } from './status-bar/LiveStatusBar.tsx'
import { ChatLauncher, CommandPalette, UpdateNotice, UpdateReadyToast, WhatsNew } from './to-come.tsx'
import { useUpdateActions } from './updates/use-update-actions.ts'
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
  const chat = useChat()
  const palette = usePalette()
  const newMessage = useNewMessage()
  const [layoutRevision, setLayoutRevision] = useState(0)
  const [isWhatsNewOpen, setWhatsNewOpen] = useState(false)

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
        focus={view === 'mail' ? navigation.mailRouteFocus : navigation.triageFocus}
        onNavigate={navigate}
        counts={sidebarCounts(system)}
        routes={system.routes}
        accountEmail={connection?.account?.email}
        provider={connection?.provider}
        needsSignIn={connection?.sync.requiresReconnect}
        onOpenPalette={HAS_PALETTE ? palette.open : undefined}
        onCompose={newMessage.start}
        revision={layoutRevision}
        updateNotice={
          <UpdateNotice update={update} error={updates.failure} onViewDetails={requests.openUpdateDetails} />
        }
      />
      <CommandPalette
        {...system}
        open={palette.isOpen}
        onClose={palette.close}
        veskEnabled={agentConfigs?.find(({ id }) => id === 'vesk')?.enabled ?? true}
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
          rightAction={
            <ChatLauncher
              agents={agentConfigs}
              open={chat.isOpen}
              request={chat.request}
              onOpenChange={chat.setOpen}
              onChanged={refresh}
            />
          }
        />
        <ViewArea
          {...{ navigation, system, requests, chat, updates, newMessage }}
          onLayoutChange={() => setLayoutRevision((last) => last + 1)}
          onOpenWhatsNew={() => setWhatsNewOpen(true)}
        />
      </div>
      <WhatsNew info={info} open={isWhatsNewOpen} onClose={() => setWhatsNewOpen(false)} />
      <UpdateReadyToast update={update} detailsOpen={view === 'settings'} onView={requests.openUpdateDetails} />
    </div>
  )
}
