import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import type { MemoryItem } from '#shared/views/memory.ts'

/** The one statement that is being corrected, and what has been typed. */
export interface MemoryEditorState {
  readonly id: string
  readonly draft: string
}

/** Begins with what is stored, whatever was typed before. */
export function memoryEditorState({ id, statement }: MemoryItem): MemoryEditorState {
  return { id, draft: statement }
}

export interface MemoryEditorAccess {
  readonly editor: MemoryEditorState | null
  /** `opener` has the focus again when it closes. */
  readonly open: (item: MemoryItem, opener: Element | undefined) => void
  readonly type: (draft: string) => void
  /** Whoever typed goes on where they came from. */
  readonly close: () => void
  /** Without the focus, and only if it is this statement that is being corrected. */
  readonly closeOf: (item: MemoryItem) => void
}

export function useMemoryEditor(): MemoryEditorAccess {
  const [editor, setEditor] = useState<MemoryEditorState | null>(null)
  const from = useRef<{ readonly opener?: Element; readonly row?: Element | null }>({})
  return {
    editor,
    open(item, opener) {
      const row = opener?.closest('.memory-row')
      from.current = { opener, row }
      flushSync(() => setEditor(memoryEditorState(item)))
      focusMemoryTarget(row?.querySelector('textarea'))
    },
    type: (draft) => setEditor((last) => last && { ...last, draft }),
    close() {
      flushSync(() => setEditor(null))
      const { opener, row } = from.current
      from.current = {}
      const edit = [...(row?.querySelectorAll('button') ?? [])].find(
        ({ textContent }) => textContent?.trim() === 'Edit',
      )
      focusMemoryTarget(memoryReturnTarget(opener, edit, row))
    },
    closeOf: ({ id }) => setEditor((last) => (last?.id === id ? null : last)),
  }
}

/** As much of an element as is needed to give it the focus. One that doesn't say whether it is on the page, is. */
export interface MemoryFocusTarget {
  readonly isConnected?: boolean
  readonly focus?: () => void
}

type Maybe<Target> = Target | null | undefined

/** Never to what has left the page. */
export function focusMemoryTarget(target: Maybe<MemoryFocusTarget>): void {
  if (target && target.isConnected !== false) target.focus?.()
}

/** What opened the editor, or what stands in its place now, or their row. */
export function memoryReturnTarget<Target extends MemoryFocusTarget>(
  opener: Maybe<Target>,
  replacement: Maybe<Target>,
  row: Maybe<Target>,
): Maybe<Target> {
  return [opener, replacement].find((target) => target && target.isConnected !== false) ?? row
}
