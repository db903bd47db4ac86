/** Input fields that take clicks or drags. In all others one types. */
const NOT_TYPED = ['checkbox', 'radio', 'button', 'submit', 'reset', 'image', 'range', 'color', 'file']

/** Whether one types into it. In a list of choices letters choose an entry, so it counts too. */
export function isEditable(target: unknown): boolean {
  if (target instanceof HTMLInputElement) return !NOT_TYPED.includes(target.type)
  if (target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement) return true
  return target instanceof HTMLElement && target.isContentEditable
}

/** Whether the menu's commands wait for this layer. The thread window takes them itself: it answers mail. */
export function isBlockingModal(target: unknown): boolean {
  return target instanceof Element && target.matches('[aria-modal="true"]:not([data-thread-modal="true"])')
}
