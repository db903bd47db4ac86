export interface MeasuredAction {
  readonly id: string
  /** In px. */
  readonly width: number
  /** It stays on the row whatever happens. */
  readonly primary?: boolean
}

export interface Fit {
  readonly inline: readonly string[]
  readonly overflow: readonly string[]
}

/** Which actions stay on a row of that width, and which go behind a More button. Both in the order given. */
export function fitActions(
  items: readonly MeasuredAction[],
  available: number,
  { gap, moreWidth }: { readonly gap: number; readonly moreWidth: number },
): Fit {
  const total = items.reduce((sum, { width }) => sum + width + gap, -gap)
  if (total <= available) return { inline: idsOf(items), overflow: [] }
  // The button has its room before anything else, or the row would stop fitting by the button's own coming.
  let used = moreWidth + gap
  for (const { width, primary } of items) if (primary) used += width + gap
  const stays = items.map(({ width, primary }) => {
    const fits = primary || used + width <= available
    if (fits && !primary) used += width + gap
    return fits
  })
  return {
    inline: idsOf(items.filter((_, index) => stays[index])),
    overflow: idsOf(items.filter((_, index) => !stays[index])),
  }
}

function idsOf(items: readonly MeasuredAction[]): string[] {
  return items.map(({ id }) => id)
}
