/** Which of a thread's drafts the user wants open. Replaced whole with every change. */
export interface DockView {
  /** The draft that was asked for. It may be gone, or just made and not listed yet. */
  readonly focusId: string | null
  readonly minimized: ReadonlySet<string>
  /** Folded drafts that the user has opened by their row. */
  readonly revealed: ReadonlySet<string>
  /** The draft sent last from this dock. */
  readonly sentId: string | null
}

/** All drafts open, in the order of the list. */
export const REVIEW_ALL: DockView = { focusId: null, minimized: new Set(), revealed: new Set(), sentId: null }

export interface DockEntry<Draft> {
  readonly draft: Draft
  /** One line that opens it, in place of a composer. */
  readonly folded: boolean
  /** The user has asked for this one, so its composer takes the caret. */
  readonly autoFocus: boolean
}

/** The drafts in the order in which the dock shows them. */
export function dockLayout<Draft extends { readonly id: string }>(
  drafts: readonly Draft[],
  { focusId, minimized, revealed, sentId }: DockView,
): DockEntry<Draft>[] {
  const keptId = sentId ?? focusId
  const isFolded = (id: string) => minimized.has(id) || (keptId !== null && id !== keptId && !revealed.has(id))
  const ordered = [...drafts.filter(({ id }) => id === focusId), ...drafts.filter(({ id }) => id !== focusId)]
  return ordered.map((draft) => {
    const folded = isFolded(draft.id)
    return { draft, folded, autoFocus: !folded && (draft.id === focusId || revealed.has(draft.id)) }
  })
}

/** Whoever writes on one of the `last` finds its Send where it was: what has come since is behind them. */
export function inTheirPlaces<Draft extends { readonly id: string }>(
  last: readonly Draft[],
  drafts: readonly Draft[],
): Draft[] {
  const places = new Map(last.map(({ id }, place) => [id, place]))
  const placeOf = ({ id }: Draft) => places.get(id) ?? last.length
  return drafts.toSorted((one, other) => placeOf(one) - placeOf(other))
}

/**
 * What moves up to the place of a draft that was sent are rows alone: a hasty second click where Send was never meets another
 * Send. Only the one that the user is writing by now stays open.
 */
export function foldAfterSend(view: DockView, sentId: string, writtenId?: string): DockView {
  return { ...view, revealed: new Set(writtenId === undefined ? [] : [writtenId]), sentId }
}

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
