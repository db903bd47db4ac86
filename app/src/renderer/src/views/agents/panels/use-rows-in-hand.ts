import { type FocusEvent, type PointerEvent, useState } from 'react'

/**
 * For a short list of the newest, which can be all others a moment later: its rows stay while the pointer is among them, or
 * the keys are, or something is being written there. What is `known` of them is shown. `hand` is for the element around them.
 */
export function useRowsInHand<Row extends { readonly id: string }>(newest: readonly Row[], known: readonly Row[]) {
  const [held, setHeld] = useState<readonly Row[] | null>(null)
  const rows = held?.map((row) => known.find(({ id }) => id === row.id) ?? row) ?? newest
  if (held && rows.some((row, place) => row !== held[place])) setHeld(rows) // `known` may forget it

  const look = ({ currentTarget, relatedTarget }: PointerEvent | FocusEvent) => {
    const isGoingOn = relatedTarget instanceof Node && currentTarget.contains(relatedTarget)
    const isInHand = isGoingOn || currentTarget.matches(':hover, :has(:focus-visible, textarea)')
    setHeld((last) => (isInHand ? (last ?? newest) : null))
  }
  return { rows, hand: { onPointerEnter: look, onPointerLeave: look, onFocus: look, onBlur: look } }
}
