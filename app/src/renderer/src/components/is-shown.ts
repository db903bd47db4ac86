/** False for all that can't take the focus because it isn't drawn, such as what stands in a closed disclosure. */
export function isShown(element: Element): boolean {
  return element.checkVisibility({ visibilityProperty: true })
}
