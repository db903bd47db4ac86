import { type FocusEvent, type PointerEvent, useState } from 'react'

/**
 * For a short list of the newest, which can be all others a moment later: as long as the pointer or the focus is among its
 * rows, or something is being written there, they stay. `hand` is for the element around them.
 */
export function useRowsInHand<Row extends { readonly id: string }>(newest: readonly Row[]) {
  const [held, setHeld] = useState<readonly Row[] | null>(null)
  const rows = held?.map((row) => newest.find(({ id }) => id === row.id) ?? row) ?? newest
  if (held && rows.some((row, place) => row !== held[place])) setHeld(rows) // what is known of them may leave `newest`

  const hold = () => setHeld((last) => last ?? newest)
  const release = ({ currentTarget, relatedTarget }: PointerEvent | FocusEvent) => {
    const isStillIn = relatedTarget instanceof Node && currentTarget.contains(relatedTarget)
    if (!isStillIn && !currentTarget.matches(':hover, :focus-within, :has(textarea)')) setHeld(null)
  }
  return { rows, hand: { onPointerEnter: hold, onFocus: hold, onPointerLeave: release, onBlur: release } }
}
