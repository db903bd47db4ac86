import type { Db } from './store.ts'

/** Another text after every write, by this connection or another one. What was read is still true while it stays. */
export function storeState(db: Db): string {
  const ownWrites = db.prepare('SELECT total_changes()').pluck().get()
  return `${db.pragma('data_version', { simple: true })} ${ownWrites}`
}
