import { type ReactNode, type RefObject, useState } from 'react'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { allows, sourceOf } from '../changes/allowed.ts'
import { LabelsDialog } from '../changes/LabelsDialog.tsx'
import { MoveDialog } from '../changes/MoveDialog.tsx'
import { adjacentConversation } from '../list/adjacent-conversation.ts'
import { useFocusHome } from '../pane/use-focus-home.ts'
import { conversationOpened, listShown, readerPosition } from '../state/reader-transitions.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import type { ToolbarAction } from '../toolbar/toolbar-plan.ts'
import { InboxReader } from './InboxReader.tsx'
import { useAutomaticRead } from './use-automatic-read.ts'
import { useNewestInView } from './use-newest-in-view.ts'

export interface ReaderPaneProps {
  readonly inbox: InboxModel
  readonly opened: ConversationView
  readonly places: Map<string, number>
  readonly scrollRef: RefObject<HTMLElement | null>
  /** Takes the focus when the reader goes. */
  readonly home: () => HTMLElement | null
  readonly notes: ReactNode
}

/** The reader, with all that can be done to its conversation. What is selected in the list has no part in it. */
export function ReaderPane({ inbox, opened, home, ...shown }: ReaderPaneProps) {
  const { state, update, changes } = inbox
  const { list, locations, capabilities, keptUnread, changing, notice } = state
  const { threadId, unread, markedUnread } = opened
  const [dialog, setDialog] = useState<'move' | 'labels' | null>(null)
  const closeDialog = () => setDialog(null)
  const source = sourceOf(state)
  useFocusHome(home)

  const isToBeRead = unread && !markedUnread && !keptUnread.has(threadId) && allows(capabilities, 'setRead')
  // The provider takes a change back only while nothing else has changed since.
  const isInUse = dialog !== null || changing.includes(threadId) || notice?.threadId === threadId
  const isInView = useNewestInView(shown.scrollRef)
  useAutomaticRead(isToBeRead && !isInUse && isInView ? threadId : null, changes.markRead)

  const filing: ToolbarAction[] = [
    {
      id: 'archive',
      label: 'Archive',
      disabled: !source || !allows(capabilities, 'archive'),
      onSelect: () => source && changes.changeThread(threadId, { kind: 'archive', sourceLocationId: source }),
    },
    {
      id: 'move',
      label: 'Move to…',
      disabled: !source || !allows(capabilities, 'move'),
      onSelect: () => setDialog('move'),
    },
    {
      id: 'read',
      label: unread ? 'Mark read' : 'Mark unread',
      disabled: !allows(capabilities, 'setRead'),
      onSelect: () => changes.changeThread(threadId, { kind: 'set-read', read: unread }),
    },
  ]
  if (capabilities?.labels === 'available') {
    const disabled = !allows(capabilities, 'labels')
    filing.push({ id: 'labels', label: 'Labels…', disabled, onSelect: () => setDialog('labels') })
  }

  return (
    <>
      <InboxReader
        row={opened}
        position={readerPosition(state)}
        total={state.total ?? 0}
        groups={[{ label: 'Filing', actions: filing }]}
        {...shown}
        onBack={() => update(listShown)}
        onStep={(direction) => {
          const next = adjacentConversation(list?.rows ?? [], threadId, direction)
          if (next) update(conversationOpened(next))
        }}
      />
      {dialog === 'move' && source && (
        <MoveDialog
          source={source}
          locations={locations}
          onClose={closeDialog}
          onMove={(action) => changes.changeThread(threadId, action)}
        />
      )}
      {dialog === 'labels' && (
        <LabelsDialog
          threadId={threadId}
          locations={locations}
          onClose={closeDialog}
          onApply={(action) => changes.changeThread(threadId, action)}
        />
      )}
    </>
  )
}
