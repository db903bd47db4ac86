export type ReplyMode = 'reply' | 'reply_all' | 'forward'

/** Whoever shows a conversation and can answer it. It tells the user itself when that fails. */
export interface ActiveThreadTarget {
  reply(mode: ReplyMode): void
}

/** The newest last. Each entry is a registration of its own, be it of the same target. */
const registrations: { readonly target: ActiveThreadTarget }[] = []

/**
 * From now on the menu's Reply, Reply all and Forward go to this conversation, until a newer one comes or this one ends.
 * Registrations may end in any order. Returns what ends this one.
 */
export function registerActiveThread(target: ActiveThreadTarget): () => void {
  const registration = { target }
  registrations.push(registration)
  return () => {
    const index = registrations.indexOf(registration)
    if (index >= 0) registrations.splice(index, 1)
  }
}

export function activeThread(): ActiveThreadTarget | undefined {
  return registrations.at(-1)?.target
}
