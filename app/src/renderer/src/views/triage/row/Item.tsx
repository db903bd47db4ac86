import { use } from 'react'
import type { DraftView } from '#shared/views/drafts.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { composeKeyHandlers } from '../../../components/compose-key-handlers.ts'
import { menuable } from '../../../components/context-menu/menu-anchor.ts'
import { FeedbackNote } from '../../../rows/cells/FeedbackNote.tsx'
import { IsNear } from '../../../rows/near-rows.ts'
import { ROOMY_NODES } from '../node-look.ts'
import type { SpineNodeKey } from '../spine.ts'
import { DraftingStrip } from './DraftingStrip.tsx'
import { DenseHead, RoomyHead } from './heads.tsx'
import { itemKeys } from './item-keys.ts'
import { FeedbackPanel, SnoozeChooser } from './panels.tsx'
import type { QueueOfRow } from './queue-of-row.ts'
import { type ItemState, useItem } from './use-item.ts'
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

/** One thread of the queue. Out of sight it is no more than what takes the focus. */
export function Item(props: ItemProps) {
  const { item, node, drafts, selected, drafterEnabled, queue } = props
  const state = useItem(item, queue)
  const menu = menuable((at) => queue.openMenu(item, at))
  const hasPanel = state.panels.noteOn !== null || state.panels.snooze // which takes the keys
  const isDrawn = use(IsNear) || hasPanel
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div
      ref={queue.row(item.threadId)}
      className="triage-row"
      role="group"
      aria-label={item.subject || '(no subject)'}
      {...menu}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the queue is worked by the keys of its rows
      tabIndex={0}
      onKeyDown={composeKeyHandlers(menu.onKeyDown, itemKeys({ item, drafts, drafterEnabled, state, queue }))}
      data-row="1"
      data-thread-id={item.threadId}
      data-node={node}
      data-shape={ROOMY_NODES.has(node) ? 'card' : 'dense'}
      data-drafts={drafts.length}
      data-draft-overlay={state.reply.isShown || undefined}
      data-selected={selected}
    >
      {isDrawn && <Content {...props} state={state} />}
    </div>
  )
}

function Content({ state, ...props }: ItemProps & { readonly state: ItemState }) {
  const { item, node, drafts, selected, readerOpen, drafterEnabled, queue } = props
  const { busy, error, panels, reply } = state
  const { threadId, actionId, verdict } = item
  const Head = ROOMY_NODES.has(node) ? RoomyHead : DenseHead
  return (
    <>
      <Head
        {...{ item, node, drafts, selected, readerOpen }}
        onToggleSelected={() => queue.toggleSelected(threadId)}
        onToggleReader={() => queue.openReader(item)}
      />
      <WorkActions
        {...{ state, drafts, drafterEnabled }}
        canJudge={actionId !== undefined}
        onOpenDraft={(draftId) => queue.openReader(item, draftId)}
      />
      {reply.isShown && <DraftingStrip reply={reply} />}
      {error && (
        <p className="triage-error" role="alert">
          {error}
        </p>
      )}
      {panels.feedback && actionId && <FeedbackPanel {...{ actionId, verdict, state }} />}
      {panels.snooze && <SnoozeChooser state={state} />}
      {panels.noteOn !== null && (
        <FeedbackNote
          saving={busy === 'wrong'}
          disabled={busy !== null}
          onSubmit={(note) => state.judge('wrong', panels.noteOn ?? '', note || undefined)}
          onCancel={state.toggleNote}
        />
      )}
    </>
  )
}
