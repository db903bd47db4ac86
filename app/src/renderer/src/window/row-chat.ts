import { createContext } from 'react'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'

/** A chat about the mail of a row, beside the row. */
export interface RowChat {
  readonly threadId: string
  readonly subject?: string
  readonly at: MenuAnchor
}

/** Opens one. Undefined in a window that has no chat. */
export const OpenRowChat = createContext<((chat: RowChat) => void) | undefined>(undefined)
