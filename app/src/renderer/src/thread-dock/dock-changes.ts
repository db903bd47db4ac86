import type { DockView } from '../compose/dock-layout.ts'

export function draftAskedFor({ minimized }: DockView, id: string): DockView {
  return { focusId: id, minimized: without(minimized, id), revealed: new Set(), sentId: null }
}

export function draftFolded(view: DockView, id: string): DockView {
  return { ...view, minimized: view.minimized.union(new Set([id])), revealed: without(view.revealed, id) }
}

export function draftUnfolded(view: DockView, id: string): DockView {
  return { ...view, minimized: without(view.minimized, id), revealed: view.revealed.union(new Set([id])) }
}

function without(ids: ReadonlySet<string>, id: string): ReadonlySet<string> {
  return ids.difference(new Set([id]))
}
