import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'

export const TEST_USER_DATA_ENV = 'TOLVANE_TEST_USER_DATA'

export interface PathConfigurableApp {
  readonly isPackaged: boolean
  setPath(name: 'userData' | 'sessionData', folder: string): void
}

export interface TestUserDataRequest {
  /** The folder of a harness, which also removes it. */
  readonly path?: string
  /** Without a path: take a new folder, which goes with the process. */
  readonly testLaunch?: boolean
}

/**
 * Moves all that the application keeps into a test's folder, before anything asks for a path. Gives that folder, or
 * undefined when this is an ordinary launch. What the request leaves open, the environment says.
 */
export function configureTestUserData(app: PathConfigurableApp, request: TestUserDataRequest = {}): string | undefined {
  if (app.isPackaged) return undefined
  const { [TEST_USER_DATA_ENV]: harnessFolder, TOLVANE_SMOKE, TOLVANE_CAPTURE } = process.env
  const wanted = (request.path ?? harnessFolder ?? '').trim()
  const isTest = request.testLaunch ?? (TOLVANE_SMOKE !== undefined || TOLVANE_CAPTURE !== undefined)
  if (!wanted && !isTest) return undefined

  const folder = wanted ? path.resolve(wanted) : ownFolder()
  const session = path.join(folder, 'session')
  mkdirSync(session, { recursive: true })
  app.setPath('userData', folder)
  app.setPath('sessionData', session)
  return folder
}

/** The engine outlives this process by a second and writes until then, so another process removes the folder. */
function ownFolder(): string {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvanemail-launch-test-'))
  const options = '{ recursive: true, force: true, maxRetries: 3, retryDelay: 100 }'
  const removal = `setTimeout(() => fs.rmSync(${JSON.stringify(folder)}, ${options}), 2000)`
  process.on('exit', () => spawn(process.execPath, ['--eval', removal], { detached: true, stdio: 'ignore' }))
  return folder
}
