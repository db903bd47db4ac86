let holders = 0

// Before any screen can listen, so that no key gets past it.
window.addEventListener('keydown', holdBack, true)

function holdBack(event: KeyboardEvent): void {
  if (holders === 0) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

/**
 * For the time that another window takes to come. Whoever has asked for it types on at once, and here the letters would work
 * the view: some of them file mail.
 */
export async function withKeysHeld<Result>(work: () => Promise<Result>): Promise<Result> {
  holders++
  try {
    return await work()
  } finally {
    holders--
  }
}
