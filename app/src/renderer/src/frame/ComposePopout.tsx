import { ViewBoundary } from '../components/ViewBoundary.tsx'
import { Composer } from '../compose/Composer.tsx'
import { AppFailureNotice } from './AppFailureNotice.tsx'
import { useAppCommands } from './commands/use-app-commands.ts'
import { UpdateRestartGuard } from './updates/UpdateRestartGuard.tsx'
import { useNewMessage } from './use-new-message.ts'
import './ComposePopout.css'

/** A window for one draft alone. */
export function ComposePopout({ draftId }: { readonly draftId: string }) {
  const newMessage = useNewMessage()
  useAppCommands({ inMail: false, onNewMessage: newMessage.start, onSearchMail: () => {} })
  return (
    <main className="composer-popout-shell">
      <UpdateRestartGuard accountId={undefined} />
      {newMessage.failure && (
        <div className="composer-popout-notice">
          <AppFailureNotice message={newMessage.failure} onRetry={newMessage.start} retryLabel="Try again" />
        </div>
      )}
      <ViewBoundary resetKey={draftId}>
        <Composer draftId={draftId} popout />
      </ViewBoundary>
    </main>
  )
}
