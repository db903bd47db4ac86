/** Anything that can take the focus. */
export interface MenuFocusTarget {
  focus(options?: FocusOptions): void
}

/** The focus goes back first: what is chosen afterwards may remove the row that the menu was opened from. */
export function dismissMenu(opener: MenuFocusTarget | null, onClose: () => void): void {
  opener?.focus({ preventScroll: true }) // a list that the user is scrolling stays where it is
  onClose()
}
