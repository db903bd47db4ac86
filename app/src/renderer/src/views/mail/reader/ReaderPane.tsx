import { type ReactNode, type RefObject, useCallback, useState } from 'react'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { newestShown } from '../../../thread/shown-messages.ts'
import { allows, sourceOf } from '../changes/allowed.ts'
import { LabelsDialog } from '../changes/LabelsDialog.tsx'
import { MoveDialog } from '../changes/MoveDialog.tsx'
import type { ShownThread } from '../changes/use-mailbox-changes.ts'
import { adjacentConversation } from '../list/adjacent-conversation.ts'
import { useFocusHome } from '../pane/use-focus-home.ts'
import {
  conversationOpened,
  conversationRead,
  listShown,
  readerPosition,
  threadOutdated,
} from '../state/reader-transitions.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import type { ToolbarAction, ToolbarGroup } from '../toolbar/toolbar-plan.ts'
import { InboxReader } from './InboxReader.tsx'
import { useAnswers } from './use-answers.ts'
import { useAutomaticRead } from './use-automatic-read.ts'
import { useNewestInView } from './use-newest-in-view.ts'
import { useTolvaneActions } from './use-tolvane-actions.ts'

export interface ReaderPaneProps {
  readonly inbox: InboxModel
  readonly opened: ConversationView
  readonly places: Map<string, number>
  readonly scrollRef: RefObject<HTMLElement | null>
  /** Takes the focus when the reader goes. */
  readonly home: () => HTMLElement | null
  readonly notes: ReactNode
  readonly onDraftsChanged: () => void
  readonly onAskVesk?: (threadId: string, subject: string) => void
}

/** The reader, with all that can be done to its conversation. What is selected in the list has no part in it. */
export function ReaderPane({ inbox, opened, home, onDraftsChanged, onAskVesk, ...shown }: ReaderPaneProps) {
  const { state, update, changes } = inbox
  const { list, locations, capabilities, keptUnread, changing, notice, composer } = state
  const { threadId, unread, markedUnread } = opened
  /** With what was shown when it opened: it covers what comes later. */
  const [dialog, setDialog] = useState<{ readonly name: 'move' | 'labels'; readonly thread: ShownThread } | null>(null)
  const closeDialog = () => setDialog(null)
  const source = sourceOf(state)
  useFocusHome(home)
  const read = useCallback(
    (id: string, messages: readonly ThreadMessageView[]) => update(conversationRead(id, messages)),
    [update],
  )
  const readAgain = useCallback(() => update(threadOutdated), [update])

  const isToBeRead = unread && !markedUnread && !keptUnread.has(threadId) && allows(capabilities, 'setRead')
  // The provider takes a change back only while nothing else has changed since.
  const isInUse = dialog !== null || changing.includes(threadId) || notice?.threadId === threadId
  const isLookedUp = composer !== undefined // by somebody who is in the middle of a draft
  const newestInView = useNewestInView(shown.scrollRef)
  const isLookedAt = isToBeRead && !isInUse && !isLookedUp && newestInView !== undefined
  const shownThread = () => ({ threadId, newestShown: newestShown(shown.scrollRef.current) ?? opened.receivedAt })
  useAutomaticRead(isLookedAt ? `${threadId} ${newestInView}` : null, () => changes.markRead(shownThread()))

  const { asked, begin } = useAnswers(opened, update, shown.scrollRef, onDraftsChanged)
  const answering: ToolbarAction[] = [
    { id: 'reply', label: 'Reply', primary: true, onSelect: () => begin('reply') },
    { id: 'reply-all', label: 'Reply all', onSelect: () => begin('reply_all') },
    { id: 'forward', label: 'Forward', onSelect: () => begin('forward') },
  ]
  const filing: ToolbarAction[] = [
    {
      id: 'archive',
      label: 'Archive',
      disabled: !source || !allows(capabilities, 'archive'),
      onSelect: () => source && changes.changeThread(shownThread(), { kind: 'archive', sourceLocationId: source }),
    },
    {
      id: 'move',
      label: 'Move to…',
      disabled: !source || !allows(capabilities, 'move'),
      onSelect: () => setDialog({ name: 'move', thread: shownThread() }),
    },
    {
      id: 'read',
      label: unread ? 'Mark read' : 'Mark unread',
      disabled: !allows(capabilities, 'setRead'),
      onSelect: () => changes.changeThread(shownThread(), { kind: 'set-read', read: unread }),
    },
  ]
  if (capabilities?.labels === 'available') {
    const disabled = !allows(capabilities, 'labels')
    const onSelect = () => setDialog({ name: 'labels', thread: shownThread() })
    filing.push({ id: 'labels', label: 'Labels…', disabled, onSelect })
  }

  const groups: ToolbarGroup[] = [
    { label: 'Mailbox', actions: answering },
    { label: 'Filing', actions: filing },
    { label: 'Tolvane', actions: useTolvaneActions(opened, update, shown.scrollRef, onAskVesk) },
  ]
  return (
    <>
      <InboxReader
        row={opened}
        revision={state.threadRevision}
        onRead={read}
        onUnseen={readAgain}
        position={readerPosition(state)}
        total={state.total ?? 0}
        groups={groups}
        openDraftId={asked?.draftId}
        openDraftKey={asked?.key}
        onChanged={onDraftsChanged}
        {...shown}
        onBack={() => update(listShown)}
        onStep={(direction) => {
          const next = adjacentConversation(list?.rows ?? [], threadId, direction)
          if (next) update(conversationOpened(next))
        }}
      />
      {dialog?.name === 'move' && source && (
        <MoveDialog
          source={source}
          locations={locations}
          onClose={closeDialog}
          onMove={(action) => changes.changeThread(dialog.thread, action)}
        />
      )}
      {dialog?.name === 'labels' && (
        <LabelsDialog
          threadId={threadId}
          locations={locations}
          onClose={closeDialog}
          onApply={(action) => changes.changeThread(dialog.thread, action)}
        />
      )}
    </>
  )
}
