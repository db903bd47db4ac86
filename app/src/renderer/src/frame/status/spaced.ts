export interface Spaced {
  readonly ask: () => void
  readonly end: () => void
}

/**
 * Acts at once when it is asked, then at most once every `waitMs`, and always once more after the last time. What an act
 * changes may make somebody ask for the next one: without the pause the two would chase each other.
 */
export function spaced(act: () => void, waitMs: number): Spaced {
  let pause: ReturnType<typeof setTimeout> | undefined
  let isAskedAgain = false
  const end = () => {
    clearTimeout(pause)
    pause = undefined
    isAskedAgain = false
  }
  const ask = () => {
    if (pause !== undefined) {
      isAskedAgain = true
      return
    }
    pause = setTimeout(() => {
      const again = isAskedAgain
      end()
      if (again) ask()
    }, waitMs)
    act()
  }
  return { ask, end }
}
