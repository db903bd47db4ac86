import { DatabaseSync } from 'node:sqlite'
import { createBuilder } from 'vite'

/** Held while the application is built. The system frees it with the process, killed or not. */
const turn = new DatabaseSync('node_modules/.build-turn')

if (isTaken())
  turn.exec('PRAGMA busy_timeout = 60000; BEGIN EXCLUSIVE') // another start has just built the same
else await createBuilder({ logLevel: 'warn' }).then((builder) => builder.buildApp())

function isTaken(): boolean {
  try {
    turn.exec('BEGIN EXCLUSIVE')
    return false
  } catch {
    return true
  }
}
