import { spawn } from 'node:child_process'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { inject, onTestFinished } from 'vitest'

/** Starts the built application, on a machine with neither display nor bus nor keyring. */
export function launchBuilt(environment: NodeJS.ProcessEnv) {
  const env = { PATH: process.env.PATH, TMPDIR: tmpdir(), ...environment }
  const program = path.join(inject('built'), 'main/index.js')
  const app = spawn(process.execPath, [program], { env, stdio: ['ignore', 'pipe', 'pipe'] })
  app.stderr.resume() // nobody has to read it
  onTestFinished(() => void app.kill()) // it may hang
  return app
}
