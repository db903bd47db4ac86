import { memo, type ReactElement } from 'react'
import type { DraftView } from '#shared/views/drafts.ts'
import { firstClick } from '../../components/first-click.ts'
import { SectionRule } from '../../rows/SectionRule.tsx'
import { Spine, type SpineNodeProps, SpineRow } from '../../rows/Spine.tsx'
import type { DrawnNode } from './drawn-spine.ts'
import { NODE_TONE } from './node-look.ts'
import type { DraftsByThread } from './queue/drafts-by-thread.ts'
import { Item, type ItemProps } from './row/Item.tsx'
import type { QueueOfRow } from './row/queue-of-row.ts'
import { SPINE_LABEL, type SpineNodeKey } from './spine.ts'

export interface QueueSpineProps {
  readonly spine: readonly DrawnNode[]
  readonly drafts: DraftsByThread
  readonly selected: ReadonlySet<string>
  /** The thread that is being read. */
  readonly readThread: string | undefined
  readonly drafterEnabled: boolean
  readonly queue: QueueOfRow
  readonly onToggleNode: (node: SpineNodeKey) => void
  readonly onMoreHandled: () => void
}

const NO_DRAFTS: readonly DraftView[] = []

const RULE: Readonly<Partial<Record<SpineNodeKey, string>>> = {
  'no-deadline': 'by urgency',
  handled: 'filed by the agent · nothing expires',
}

export function QueueSpine(props: QueueSpineProps) {
  return <Spine>{props.spine.flatMap((node) => linesOf(node, props))}</Spine>
}

/** All that stands beside the label of a node. A row's key is its thread, in whatever node it stands. */
function linesOf(drawn: DrawnNode, props: QueueSpineProps): ReactElement[] {
  const { node, count, rows, isOpen, rest } = drawn
  const { drafts, selected, readThread, drafterEnabled, queue } = props
  const lines = rows.map((item, place) => (
    <ItemLine
      key={`thread ${item.threadId}`}
      labelCount={place === 0 && isOpen === undefined ? count : undefined}
      {...{ item, node, drafterEnabled, queue }}
      drafts={drafts.get(item.threadId) ?? NO_DRAFTS}
      selected={selected.has(item.threadId)}
      readerOpen={item.threadId === readThread}
    />
  ))
  if (isOpen === undefined) return lines
  const toggle = (
    <button
      type="button"
      className="triage-text-button"
      aria-expanded={isOpen}
      onClick={firstClick(() => props.onToggleNode(node))}
    >
      {isOpen ? 'collapse ⌃' : 'open ⌄'}
    </button>
  )
  return [
    <SpineRow key={`${node} rule`} node={labelOf(node, count)}>
      <SectionRule label={RULE[node] ?? ''} action={toggle} />
    </SpineRow>,
    ...lines,
    rest > 0 && (
      <SpineRow key={`${node} rest`}>
        <button type="button" className="triage-text-button" onClick={props.onMoreHandled}>
          + {rest} more handled
        </button>
      </SpineRow>
    ),
  ].filter((line) => line !== false)
}

interface ItemLineProps extends ItemProps {
  /** For the first row of a node that has no line of its own: what the label says beside the node's name. */
  readonly labelCount: number | undefined
}

/** Drawn again only when something about it has changed: there may be a thousand. */
const ItemLine = memo(function ItemLine({ labelCount, ...item }: ItemLineProps) {
  return (
    <SpineRow node={labelCount === undefined ? undefined : labelOf(item.node, labelCount)}>
      <Item {...item} />
    </SpineRow>
  )
})

function labelOf(node: SpineNodeKey, count: number): SpineNodeProps {
  return { label: SPINE_LABEL[node], tone: NODE_TONE[node], note: String(count) }
}
