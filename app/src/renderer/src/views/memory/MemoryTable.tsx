/*
 * Lays the statements out as rows in the order given, and hands the draft only to the row that is
 * being corrected, so that typing leaves the props of the others equal.
 */
import { memo } from 'react'
import type { MemoryItem } from '#shared/views/memory.ts'
import { Table } from '../../rows/Table.tsx'
import { MemoryRow, type MemoryRowActions } from './MemoryRow.tsx'
import { rowId } from './memory-page.ts'
import type { MemoryEditorState } from './use-memory-editor.ts'

export interface MemoryTableProps {
  readonly items: readonly MemoryItem[]
  readonly editor: MemoryEditorState | null
  readonly on: MemoryRowActions
}

/**
 * Keys come from rowId: on confirmation "m1 waiting" becomes "m1", and React mounts a new row
 * instead of moving the old one.
 */
export const MemoryTable = memo(function MemoryTable({ items, editor, on }: MemoryTableProps) {
  return (
    <div className="steady-list__rows">
      <Table label="Memory">
        {items.map((item, place) => (
          <MemoryRow
            key={rowId(item)}
            item={item}
            draft={editor?.id === item.id ? editor.draft : undefined}
            last={place === items.length - 1}
            on={on}
          />
        ))}
      </Table>
    </div>
  )
})
