/*
 * Draws one learned statement with its source, confidence, last use and buttons. With a draft, the
 * editor stands where the words were, while the other cells and the buttons stay. Whatever is
 * pressed goes to the screen through the shared actions, and the row holds no state.
 */
import { memo } from 'react'
import type { MemoryItem } from '#shared/views/memory.ts'
import { Button } from '../../components/Button.tsx'
import { type MenuAnchor, menuable } from '../../components/context-menu/menu-anchor.ts'
import { formatWhen } from '../../components/format-when.ts'
import { Pill } from '../../components/Pill.tsx'
import { plural } from '../../components/plural.ts'
import { TableRow } from '../../rows/Table.tsx'
import type { RowFocus } from '../../rows/use-row-focus.ts'
import { MemoryEditor } from './MemoryEditor.tsx'
import { rowId } from './memory-page.ts'
import './MemoryRow.css'

/** What rows ask of the screen. The same object for as long as it is there. */
export interface MemoryRowActions extends Pick<RowFocus, 'row'> {
  readonly openMenu: (item: MemoryItem, at: MenuAnchor) => void
  /**
   * Gets no draft; the screen looks up itself whether one is open for this item.
   */
  readonly confirm: (item: MemoryItem) => void
  readonly drop: (item: MemoryItem) => void
  /**
   * The opener is the pressed button, or whatever the menu was opened on.
   */
  readonly edit: (item: MemoryItem, opener: Element) => void
  readonly type: (draft: string) => void
  /**
   * The draft is the one last drawn, which the screen compares later with what has been typed
   * since.
   */
  readonly save: (item: MemoryItem, draft: string) => void
  readonly cancel: () => void
}

export interface MemoryRowProps {
  readonly item: MemoryItem
  /** What has been typed to correct it. */
  readonly draft: string | undefined
  readonly last: boolean
  /**
   * Must stay the same object between renders, or memo compares in vain.
   */
  readonly on: MemoryRowActions
}

/** One statement. Drawn again only when something about it has changed: there may be a thousand. */
export const MemoryRow = memo(function MemoryRow({ item, draft, last, on }: MemoryRowProps) {
  // Without lastUsedAt the cell reads "unused", and the tooltip with the number of uses appears
  // only above 0.
  const { statement, source, confidence, confirmed, lastUsedAt, useCount } = item
  // Confirm and Edit exclude each other: a statement that waits is corrected through the context
  // menu, and keeps Confirm while its editor is open. The focus is registered under rowId, which
  // changes on confirmation, so the confirmed row counts as another one.
  return (
    <TableRow ref={on.row(rowId(item))} {...menuable((at) => on.openMenu(item, at))} className="memory-row" last={last}>
      <div className="memory-statement">
        {draft === undefined ? (
          <>
            <p className="selectable" dir="auto">
              {statement}
            </p>
            {!confirmed && <p className="memory-statement__withheld">inferred · not used until you confirm it</p>}
          </>
        ) : (
          <MemoryEditor draft={draft} onType={on.type} onSave={() => on.save(item, draft)} onCancel={on.cancel} />
        )}
      </div>
      <div className="memory-source">
        <Label>Source:</Label>
        <span dir="auto">{source}</span>
      </div>
      <div className="memory-confidence">
        <Label>Confidence:</Label>
        <Pill tone={confidence === 'low' ? 'waiting' : 'default'}>{confidence}</Pill>
      </div>
      <div className="memory-last-used" title={useCount > 0 ? `used ${plural(useCount, 'time')}` : undefined}>
        <Label>Last used:</Label>
        {lastUsedAt ? formatWhen(lastUsedAt) : 'unused'}
      </div>
      <div className="memory-actions">
        {confirmed ? (
          <Button onClick={({ currentTarget }) => on.edit(item, currentTarget)}>Edit</Button>
        ) : (
          <Button tone="primary" onClick={() => on.confirm(item)}>
            Confirm
          </Button>
        )}
        <Button onClick={() => on.drop(item)}>Drop</Button>
      </div>
    </TableRow>
  )
})

function Label({ children }: { readonly children: string }) {
  // The space before the closing tag keeps label and value apart when the row is read as text.
  return <span className="memory-row__label">{children} </span>
}
