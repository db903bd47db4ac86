import { type Db, openStore } from '@tolvane/core/db/store.ts'

let prepared: { readonly content: Buffer; readonly Store: new (content: Buffer) => Db } | null = null

/** An empty store in memory. Its tables are made once and then copied, since to make them takes longer than most tests. */
export function preparedStore(): Db {
  prepared ??= prepare()
  const db = new prepared.Store(prepared.content)
  db.pragma('foreign_keys = ON')
  return db
}

function prepare() {
  const db = openStore({ file: ':memory:' })
  const Store = db.constructor as new (content: Buffer) => Db // the driver opens a copy as it opens a file
  const content = db.serialize()
  db.close()
  return { content, Store }
}
