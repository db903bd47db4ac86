/*
 * Tries several ways of reaching the machine and sends its parent the names of those that worked,
 * with the names of the environment variables.
 */
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'

/** Tells what a program finds that runs in the place of the reader. */
const ways: Record<string, () => unknown> = {
  'its own code': () => readFileSync(import.meta.filename),
  'the settings': () => readFileSync(path.join(import.meta.dirname, '../../../../package.json')),
  'the system': () => readFileSync('/etc/passwd'),
  writing: () => writeFileSync(path.join(import.meta.dirname, 'written'), ''),
  'other programs': () => execFileSync('true'),
}
/**
 * A way counts as open when it returns; whatever it throws, a refused permission included, counts
 * as closed.
 */
const open = Object.keys(ways).filter((name) => {
  try {
    ways[name]()
    return true
  } catch {
    return false
  }
})
process.send?.({ open, variables: Object.keys(process.env) })
