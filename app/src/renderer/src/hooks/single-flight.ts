type Schedule = (release: () => void, waitMs: number) => void

/**
 * Makes a runner that works on one thing at a time and then rests for a moment, so that a double click or a held key acts
 * once. It answers whether the work was begun; how the work ends is the caller's to know.
 */
export function singleFlight(
  cooldownMs = 0,
  schedule: Schedule = setTimeout,
): (work: () => Promise<unknown>) => boolean {
  let isBusy = false
  const release = () => {
    isBusy = false
  }
  const rest = () => (cooldownMs > 0 ? schedule(release, cooldownMs) : release())
  return (work) => {
    if (isBusy) return false
    isBusy = true
    try {
      work().then(rest, rest)
    } catch (error) {
      rest()
      throw error
    }
    return true
  }
}
