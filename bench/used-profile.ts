import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { openStore } from '@tolvane/core/db/store.ts'
import { useForYears } from './years-of-use.ts'

const FILLING = path.join(import.meta.dirname, 'fill-long-profile.ts')

/**
 * The data folder of somebody who has worked with so much mail for years. Ten years of it take a quarter of an hour to make,
 * and 17 GB. So it stays in the system's folder for temporary files, for the next run.
 */
export function usedProfile(messages: number): string {
  const profile = path.join(tmpdir(), `tolvane-bench-used-${messages}`)
  if (existsSync(profile)) return profile
  const unfinished = `${profile}-unfinished`
  rmSync(unfinished, { recursive: true, force: true })
  mkdirSync(unfinished)
  execFileSync(process.execPath, [FILLING, unfinished, String(messages)])
  const key = readFileSync(path.join(unfinished, 'store.key.dev-insecure'), 'utf8')
  const db = openStore({ file: path.join(unfinished, 'tolvanemail.db'), key })
  useForYears(db)
  db.close()
  renameSync(unfinished, profile)
  return profile
}
