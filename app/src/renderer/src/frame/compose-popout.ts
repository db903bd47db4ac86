/** The draft that this window is for. Null in the main window, which shows everything else. */
export function composePopoutId(): string | null {
  return new URLSearchParams(window.location.search).get('compose') || null
}
