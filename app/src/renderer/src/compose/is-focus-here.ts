/** False once the user has gone on to something outside of the composer that the element belongs to. */
export function isFocusHere(element: Element | null): boolean {
  const { activeElement } = document
  return activeElement === document.body || element?.closest('.composer')?.contains(activeElement) === true
}
