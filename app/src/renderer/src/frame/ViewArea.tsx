import { useLayoutEffect, useRef } from 'react'
import { ViewBoundary } from '../components/ViewBoundary.tsx'
import { OpenRowChat } from '../window/row-chat.ts'
import { AppFailureNotice } from './AppFailureNotice.tsx'
import { ShownView, type ShownViewProps } from './ShownView.tsx'
import { UpdateRestartGuard } from './updates/UpdateRestartGuard.tsx'
import type { NewMessage } from './use-new-message.ts'
import './ViewArea.css'

export interface ViewAreaProps extends ShownViewProps {
  readonly newMessage: NewMessage
}

/** The view, and over it what concerns the whole window. A view that can't be drawn takes none of that with it. */
export function ViewArea({ newMessage, ...shown }: ViewAreaProps) {
  const { navigation, system } = shown
  const { view } = navigation
  const main = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another view begins at its top
  useLayoutEffect(() => {
    if (main.current) main.current.scrollTop = 0
  }, [view])
  return (
    <main ref={main} className="app-main" data-fills={view === 'mail' || view === 'drafts'}>
      <UpdateRestartGuard accountId={system.connection?.account?.email} />
      {system.failure && <AppFailureNotice message={system.failure} onRetry={system.retry} />}
      {newMessage.failure && (
        <AppFailureNotice message={newMessage.failure} onRetry={newMessage.start} retryLabel="Try again" />
      )}
      <div className="app-main__view">
        <ViewBoundary resetKey={view}>
          <OpenRowChat value={shown.chat.openAtRow}>
            <ShownView {...shown} />
          </OpenRowChat>
        </ViewBoundary>
      </div>
    </main>
  )
}
