import { memo } from 'react'
import type { DraftView } from '#shared/views/drafts.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { composeKeyHandlers } from '../../../components/compose-key-handlers.ts'
import { menuable } from '../../../components/context-menu/menu-anchor.ts'
import { FeedbackNote } from '../../../rows/cells/FeedbackNote.tsx'
import { ROOMY_NODES } from '../node-look.ts'
import type { SpineNodeKey } from '../spine.ts'
import { DraftingStrip } from './DraftingStrip.tsx'
import { DenseHead, RoomyHead } from './heads.tsx'
import { itemKeys } from './item-keys.ts'
import { FeedbackPanel, SnoozeChooser } from './panels.tsx'
import type { QueueOfRow } from './queue-of-row.ts'
import { useItem } from './use-item.ts'
import { WorkActions } from './WorkActions.tsx'
import './Item.css'

export interface ItemProps {
  readonly item: TriageRow
  readonly node: SpineNodeKey
  readonly drafts: readonly DraftView[]
  readonly selected: boolean
  readonly readerOpen: boolean
  readonly drafterEnabled: boolean
  readonly queue: QueueOfRow
}

/** One thread of the queue. Drawn again only when something about it has changed: there may be a thousand. */
export const Item = memo(function Item(props: ItemProps) {
  const { item, node, drafts, selected, readerOpen, drafterEnabled, queue } = props
  const { threadId, actionId } = item
  const state = useItem(item, queue)
  const { busy, error, panels, reply } = state
  const isCovered = busy === 'reply' || reply.result !== null
  const isRoomy = ROOMY_NODES.has(node)
  const Head = isRoomy ? RoomyHead : DenseHead
  const menu = menuable((at) => queue.openMenu(item, at))
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: each of its keys has a button in the row
    <div
      ref={queue.row(threadId)}
      className="triage-row"
      {...menu}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the queue is worked by the keys of its rows
      tabIndex={0}
      onKeyDown={composeKeyHandlers(menu.onKeyDown, itemKeys({ item, drafts, drafterEnabled, state, queue }))}
      data-row="1"
      data-node={node}
      data-shape={isRoomy ? 'card' : 'dense'}
      data-drafts={drafts.length}
      data-draft-overlay={isCovered || undefined}
      data-selected={selected}
    >
      <Head
        {...{ item, node, drafts, selected, readerOpen }}
        onToggleSelected={() => queue.toggleSelected(threadId)}
        onToggleReader={() => queue.openReader(item)}
      />
      <WorkActions
        {...{ state, drafts, drafterEnabled }}
        canJudge={actionId !== undefined}
        covered={isCovered}
        onOpenReader={() => queue.openReader(item)}
      />
      <DraftingStrip reply={reply} isWriting={busy === 'reply'} />
      {error && (
        <p className="triage-error" role="alert">
          {error}
        </p>
      )}
      {panels.feedback && actionId && <FeedbackPanel {...{ actionId, state }} verdict={item.verdict} />}
      {panels.snooze && <SnoozeChooser state={state} />}
      {panels.noteOn !== null && (
        <FeedbackNote
          saving={busy === 'wrong'}
          disabled={busy !== null}
          onSubmit={(note) => state.judge('wrong', panels.noteOn ?? '', note || undefined)}
          onCancel={state.toggleNote}
        />
      )}
    </div>
  )
})
