import { type RefObject, useLayoutEffect, useMemo, useState } from 'react'
import { type Fit, fitActions } from './fit-actions.ts'
import type { ToolbarGroup } from './toolbar-plan.ts'

/** The row's own gap, in px. */
const GAP = 6
const MORE_WIDTH = 34
/** What one of them adds, with the gap beside it. */
const SEPARATOR_WIDTH = 10
/** For an action that has never been on the row. */
const ASSUMED_WIDTH = 80

interface Sizes {
  readonly row: number
  /** By the action's id. They stay for the time in which an action is in the menu. */
  readonly actions: ReadonlyMap<string, number>
}

/** What fits on the row, by the widths of the buttons as drawn. It is settled before anything is painted. */
export function useToolbarFit(row: RefObject<HTMLElement | null>, groups: readonly ToolbarGroup[]): Fit {
  const [sizes, setSizes] = useState<Sizes>()
  const actions = groups.flatMap((group) => group.actions)
  const signature = JSON.stringify(actions.map(({ id, label, primary }) => [id, label, primary]))

  // biome-ignore lint/correctness/useExhaustiveDependencies: the signature is all of the actions that counts
  const fit = useMemo(() => {
    if (!sizes) return { inline: actions.map(({ id }) => id), overflow: [] } // all are drawn once, to be measured
    const measured = actions.map(({ id, primary }) => ({ id, primary, width: sizes.actions.get(id) ?? ASSUMED_WIDTH }))
    const available = sizes.row - (groups.length - 1) * SEPARATOR_WIDTH
    return fitActions(measured, available, { gap: GAP, moreWidth: MORE_WIDTH })
  }, [signature, sizes])

  const shown = fit.inline.join()
  // biome-ignore lint/correctness/useExhaustiveDependencies: other buttons, or other words on them, have other widths
  useLayoutEffect(() => {
    if (row.current) measure(row.current, setSizes)
  }, [row, signature, shown])
  useLayoutEffect(() => {
    const element = row.current
    if (!element) return
    const observer = new ResizeObserver(() => measure(element, setSizes))
    observer.observe(element)
    return () => observer.disconnect()
  }, [row])
  return fit
}

/** Keeps the same object when nothing has changed, so that measuring and fitting come to an end. Out of sight it has no size. */
function measure(row: HTMLElement, setSizes: (change: (last: Sizes | undefined) => Sizes) => void): void {
  const drawn = [...row.querySelectorAll<HTMLElement>('[data-action-id]')]
  const widths = drawn.map(({ dataset, offsetWidth }) => [dataset.actionId ?? '', offsetWidth] as const)
  const { clientWidth } = row
  if (clientWidth === 0) return
  setSizes((last) => {
    const isSame = last?.row === clientWidth && widths.every(([id, width]) => last.actions.get(id) === width)
    return isSame ? last : { row: clientWidth, actions: new Map([...(last?.actions ?? []), ...widths]) }
  })
}
