import { memo, type RefObject } from 'react'
import type { MemoryItem } from '#shared/views/memory.ts'
import { Table } from '../../rows/Table.tsx'
import { useFocusReturn } from '../../rows/use-focus-return.ts'
import { MemoryRow, type MemoryRowActions } from './MemoryRow.tsx'
import { rowId } from './memory-page.ts'
import type { MemoryEditorState } from './use-memory-editor.ts'

export interface MemoryTableProps {
  readonly items: readonly MemoryItem[]
  readonly editor: MemoryEditorState | null
  readonly on: MemoryRowActions
  /** Its pressed button has the focus when the last row has gone. */
  readonly tabs: RefObject<HTMLElement | null>
}

export const MemoryTable = memo(function MemoryTable({ items, editor, on, tabs }: MemoryTableProps) {
  const list = useFocusReturn(() => tabs.current?.querySelector<HTMLElement>('[aria-pressed=true]'))
  return (
    <div ref={list} className="steady-list__rows">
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
