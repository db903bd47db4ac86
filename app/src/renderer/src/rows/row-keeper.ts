/** A row under the pointer may stand out by that much, in px. */
const LIFT = 1

/** Keeps the row that somebody aims at where it is in the window. `useSteadyRow` says which that is, and when it is called. */
export function rowKeeper(element: HTMLElement, scroller: Element, rows: string, isColumn: boolean) {
  /** The row that is aimed at, with those behind it: when it goes, the next takes its place. Scrolling alone changes no top. */
  let held: { readonly rows: readonly Element[]; readonly top: number; readonly scrollTop: number } | null = null
  let room = { above: 0, below: 0 }
  let lastFocused: Element | null = null
  let means: 'keys' | 'pointer' = 'keys'

  const offsetOf = (part: Element) =>
    part.getBoundingClientRect().top - scroller.getBoundingClientRect().top + scroller.scrollTop
  const rowAround = (part: Element | null | undefined) => part?.closest(rows)
  const isInView = (row: Element) => {
    const [{ top, bottom }, view] = [row.getBoundingClientRect(), scroller.getBoundingClientRect()]
    return bottom > view.top && top < view.bottom
  }
  const uppermost = () => {
    const { left, width, top } = scroller.getBoundingClientRect()
    return document.elementFromPoint(left + width / 2, top + 1)
  }
  /**
   * The row that the next key or press is meant for. A press of the mouse leaves the focus behind, and whoever works by keys the
   * pointer: what was left behind means no row.
   */
  const aimedAt = () => {
    const active = document.activeElement
    const isInMenu = active?.closest('[role="menu"]') // which lies elsewhere in the page, and stands beside its row
    const focused = rowAround(isInMenu ? lastFocused : element.contains(active) ? active : null)
    const pointed = element.querySelector(`${rows}:hover`)
    const isFocusMeant = isInMenu || !pointed || (means === 'keys' && active?.matches(':focus-visible'))
    if (focused && isFocusMeant && isInView(focused)) return focused
    const last = stillHeld() // the browser has yet to tell what is under the pointer when that row has gone
    return pointed ?? (last && isInView(last) ? last : rowAround(uppermost()))
  }
  const stillHeld = () => held?.rows.find(({ isConnected }) => isConnected)
  const hold = () => {
    const row = aimedAt()
    const all = row ? [...element.querySelectorAll(rows)] : []
    held = row ? { rows: all.slice(all.indexOf(row)), top: offsetOf(row), scrollTop: scroller.scrollTop } : null
  }

  /** Also above the top of the page and, with new room of that height at most, below its end. */
  const scrollTo = (wanted: number, mostBelow = Number.POSITIVE_INFINITY) => {
    const above = Math.max(0, room.above - wanted)
    const top = wanted + above - room.above
    const end = offsetOf(element) + element.offsetHeight - room.below + above - room.above
    const below = top > 0 ? Math.min(mostBelow, Math.max(0, top + scroller.clientHeight - end)) : 0
    room = { above, below }
    element.style.setProperty('--room-above', `${above}px`)
    element.style.setProperty('--room-below', `${below}px`)
    scroller.scrollTop = top
  }
  const hasRoom = () => room.above > 0 || room.below > 0
  /** Nobody works in the window, or in this of its lists, and it is at the top: there it shows what has come. */
  const isLeftAlone = () => {
    const isWorkedIn = isColumn ? scroller.matches(':hover, :focus-within') : document.hasFocus()
    return !isWorkedIn && scroller.scrollTop === 0
  }

  /** Takes back what the held row has moved, and holds the one that it is about now. */
  const settle = () => {
    const isGone = !element.querySelector(rows)
    if (isGone && hasRoom()) scrollTo(room.above, 0) // to the top: another list will come
    const row = stillHeld()
    if (held && row && !isLeftAlone()) {
      const moved = offsetOf(row) - held.top
      const isCutShort = scroller.scrollTop < held.scrollTop && isAtEnd(scroller) // by a page that is shorter now
      if (Math.abs(moved) > LIFT) scrollTo(moved + (isCutShort ? held.scrollTop : scroller.scrollTop))
    }
    hold()
  }
  /** What room is no longer needed goes. */
  const follow = () => {
    settle()
    if (!hasRoom()) return
    scrollTo(scroller.scrollTop, room.below)
    hold()
  }
  /** By the pointer, or by a menu, which stands beside its row. */
  const isAimedAt = () =>
    Boolean(element.querySelector(`${rows}:hover`) ?? document.activeElement?.closest('[role="menu"]'))
  /** Moves the rows up into the room above them, by that part of it. Gives whether there is more. */
  const narrow = (part: number) => {
    if (room.above === 0 || scroller.scrollTop > 0) return false
    scrollTo(Math.min(room.above, Math.ceil(room.above * part) + 1))
    hold()
    return room.above > 0
  }
  /** Something in the list has got the focus. */
  const focus = (part: Element) => {
    lastFocused = part
  }
  /** Gives whether the user has worked by the other until now. */
  const workBy = (next: typeof means) => {
    const isNew = next !== means
    means = next
    return isNew
  }
  return { hold, settle, follow, isAimedAt, narrow, focus, workBy }
}

function isAtEnd({ scrollTop, clientHeight, scrollHeight }: Element): boolean {
  return scrollTop + clientHeight >= scrollHeight - 1
}
