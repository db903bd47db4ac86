/** Stores what an editor holds. False, like a failure, keeps the application from restarting. */
export type SaveGuard = () => Promise<boolean>

const editors = new Set<SaveGuard>()
let preparing = false

/** Before an update restarts the application, the window asks every editor to save. Returns what ends the registration. */
export function registerUpdateSave(guard: SaveGuard): () => void {
  editors.add(guard)
  return () => void editors.delete(guard)
}

/** Whether everything in this window has been stored. Waits for all editors, also after one has failed. */
export async function saveOpenDrafts(): Promise<boolean> {
  const saves = [...editors].map((save) => Promise.try(save).catch(() => false))
  return (await Promise.all(saves)).every((isSaved) => isSaved === true)
}

/** While it is true, nothing in this window may change a draft or begin something new. */
export function isPreparingUpdate(): boolean {
  return preparing
}

export function setPreparingUpdate(value: boolean): void {
  preparing = value
}
