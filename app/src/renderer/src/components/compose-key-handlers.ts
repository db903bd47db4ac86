/** Asks the handlers in order, up to the first that takes the key: a row's menu key must not open the row as well. */
export function composeKeyHandlers<Event extends { readonly defaultPrevented: boolean }>(
  ...handlers: readonly ((event: Event) => void)[]
): (event: Event) => void {
  return (event) => {
    for (const handle of handlers) {
      handle(event)
      if (event.defaultPrevented) return
    }
  }
}
