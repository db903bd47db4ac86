const PAUSE_MS = 500
/** Whoever types without a pause loses no more than this in a crash. */
const LONGEST_MS = 5000

/** Saves in every pause of typing, and now and then while there is none. Call what it returns for each edit. */
export function autosave(save: () => void): () => void {
  let pause: ReturnType<typeof setTimeout> | undefined
  let longest: ReturnType<typeof setTimeout> | undefined
  const saveNow = () => {
    clearTimeout(pause)
    clearTimeout(longest)
    longest = undefined
    save()
  }
  return () => {
    clearTimeout(pause)
    pause = setTimeout(saveNow, PAUSE_MS)
    longest ??= setTimeout(saveNow, LONGEST_MS)
  }
}
