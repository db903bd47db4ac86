import { useEffect, useState } from 'react'
import type { SidebarMutation } from '#shared/views/sidebar.ts'
import { useAction } from '../../hooks/use-action.ts'
import type { Routes } from '../routes/use-routes.ts'
import type { StoredLayout } from '../use-stored-layout.ts'
import type { Reorder } from './reorder.ts'
import { type ReorderUndo, type RouteOrder, sectionRestoreMoves } from './sidebar-undo.ts'

const UNDO_MS = 8000
const COULD_NOT_UNDO = 'Could not undo the sidebar move.'

/** The last move, which can still be undone. */
export interface UndoOffer {
  readonly reorder: Reorder
  /** What was moved, or that it could not be moved back. */
  readonly text: string
}

export interface Reordering {
  /** Any change that is no move. It ends the offer: what stood where may mean nothing afterwards. */
  readonly change: StoredLayout['change']
  readonly reorder: (reorder: Reorder | null) => Promise<void>
  readonly offer: UndoOffer | null
  readonly isUndoing: boolean
  readonly undo: (offer: UndoOffer) => Promise<void>
  /** For readers. Another `turn` is another message, even in the same words. */
  readonly announcement: { readonly turn: number; readonly text: string }
}

export function useReordering(stored: StoredLayout, routes: Routes, onMoved: () => void): Reordering {
  const [offer, setOffer] = useState<UndoOffer | null>(null)
  const [announcement, setAnnouncement] = useState({ turn: 0, text: '' })
  const announce = (text: string) => setAnnouncement(({ turn }) => ({ turn: turn + 1, text }))
  const { running, run } = useAction<'undo'>()

  const offered = offer?.reorder
  useEffect(() => {
    if (!offered) return
    const timer = setTimeout(() => setOffer(null), UNDO_MS)
    return () => clearTimeout(timer)
  }, [offered])

  const change = (mutation: SidebarMutation) => {
    setOffer(null)
    return stored.change(mutation)
  }

  const orderRoutes = ({ sectionId, order, sortMode }: RouteOrder) =>
    routes.change(({ routeItemOrder, routeSortModes }) => ({
      routeItemOrder: { ...routeItemOrder, [sectionId]: order },
      routeSortModes: { ...routeSortModes, [sectionId]: sortMode },
    }))

  const reorder = async (next: Reorder | null) => {
    if (!next) return
    if (next.change.kind === 'route-items') orderRoutes(next.change)
    else if (!(await stored.change(next.change))) return setOffer(null) // nothing has moved, and the sidebar says why
    onMoved()
    announce(next.note)
    setOffer({ reorder: next, text: next.note })
  }

  /** Past `change`, which would end the offer before it is known whether this succeeds. */
  const restore = async (undo: ReorderUndo) => {
    if (undo.kind === 'route-items') return orderRoutes(undo)
    if (undo.kind === 'stored-item') {
      const { itemId, sectionId: toSectionId, index: toIndex } = undo
      return stored.changeAll([{ kind: 'moveItem', itemId, toSectionId, toIndex }])
    }
    const current = stored.layout?.map(({ id }) => id) ?? []
    const moves = sectionRestoreMoves(undo.order, current)
    return stored.changeAll(moves.map((move) => ({ kind: 'moveSection', ...move })))
  }

  const undo = ({ reorder }: UndoOffer) =>
    run('undo', async () => {
      const end = (text: string, next: UndoOffer | null) => {
        announce(text)
        setOffer((now) => (now?.reorder === reorder ? next : now)) // there may be a newer one
      }
      try {
        await restore(reorder.undo)
        end(`${reorder.note} Undone.`, null)
      } catch {
        end(COULD_NOT_UNDO, { reorder, text: COULD_NOT_UNDO })
      }
    })

  return { change, reorder, offer, isUndoing: running !== null, undo, announcement }
}
