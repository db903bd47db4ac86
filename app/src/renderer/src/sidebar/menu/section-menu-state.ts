/**
 * The section whose options menu is open, after one of them asked for a change. A close can come twice, from an action and
 * from the focus that it moves, and then another menu may be open already.
 */
export function sectionMenuState(current: string | null, sectionId: string, request: 'open' | 'close'): string | null {
  if (request === 'open') return sectionId
  return current === sectionId ? null : current
}
