import type { Statement } from 'better-sqlite3-multiple-ciphers'
import type { Db } from './store.ts'

export type Prepare = <Row>(sql: string) => Statement<unknown[], Row>

/** Prepares each statement at its first use only, for work that runs the same few again and again. */
export function preparedOnce(db: Db): Prepare {
  const statements = new Map<string, Statement>()
  return <Row>(sql: string) => {
    const statement = statements.get(sql) ?? db.prepare(sql)
    statements.set(sql, statement)
    return statement as Statement<unknown[], Row>
  }
}
