import type { KeyboardEvent, SyntheticEvent } from 'react'

export interface OpenableProps {
  readonly role: 'button'
  readonly tabIndex: 0
  readonly onClick: (event: SyntheticEvent) => void
  readonly onKeyDown: (event: KeyboardEvent) => void
}

/** Makes a whole row or card open on a press, but for the presses of the controls in it. */
export function openable(onOpen: () => void): OpenableProps {
  return {
    role: 'button',
    tabIndex: 0,
    onClick: (event) => {
      if (isOwn(event)) onOpen()
    },
    onKeyDown: (event) => {
      if ((event.key !== 'Enter' && event.key !== ' ') || !isOwn(event)) return
      event.preventDefault() // Space would scroll the list
      onOpen()
    },
  }
}

/** False for what was meant for a control inside, and for what comes from a layer that the row has opened. */
function isOwn({ target, currentTarget }: SyntheticEvent): boolean {
  if (!(target instanceof Element) || !currentTarget.contains(target)) return false
  const control = target.closest('button, a, input, select, textarea, label')
  return !currentTarget.contains(control)
}
