import type { KeyboardEvent, MouseEvent, SyntheticEvent } from 'react'

export interface OpenableProps {
  readonly role: 'button'
  readonly tabIndex: 0
  readonly onMouseDown: (event: MouseEvent) => void
  readonly onClick: (event: SyntheticEvent) => void
  readonly onKeyDown: (event: KeyboardEvent) => void
}

/** Makes a whole row or card open on a press, but for the presses of the controls in it. */
export function openable(onOpen: () => void): OpenableProps {
  return {
    role: 'button',
    tabIndex: 0,
    onMouseDown({ button }) {
      if (button === 0) document.getSelection()?.removeAllRanges() // else it would stay, and look like this press's own
    },
    onClick: (event) => {
      if (isOwn(event) && !hasSelectedText(event)) onOpen()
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

/** Whoever marks words in the row ends that with a click, too. */
function hasSelectedText({ currentTarget }: SyntheticEvent): boolean {
  const selection = document.getSelection()
  return selection !== null && !selection.isCollapsed && currentTarget.contains(selection.anchorNode)
}
