let holders = 0

// Before any screen can listen, so that no key gets past it.
window.addEventListener('keydown', holdBack, true)

function holdBack(event: KeyboardEvent): void {
  if (holders === 0) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** No key reaches anything in this window, until the function that it returns is called. */
export function holdKeys(): () => void {
  holders++
  return () => void holders--
}

/**
 * For the time that another window takes to come. Whoever has asked for it types on at once, and here the letters would work
 * the view: some of them file mail.
 */
export async function withKeysHeld<Result>(work: () => Promise<Result>): Promise<Result> {
  const letGo = holdKeys()
  try {
    return await work()
  } finally {
    letGo()
  }
}
