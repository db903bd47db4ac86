import { spawn } from 'node:child_process'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import type { SessionBus } from './bus/session-bus.ts'

/** Hands an address to the system's browser or mail program. */
export async function openLink(url: string): Promise<void> {
  const { href, protocol } = new URL(url) // a parsed address can't be taken for an option
  if (!['http:', 'https:', 'mailto:'].includes(protocol)) throw new Error('Only web and mail addresses are opened.')
  if (process.platform === 'darwin') await launch('open', [href])
  else if (process.platform === 'win32') await launch('rundll32', ['url.dll,FileProtocolHandler', href])
  else await launch('xdg-open', [href]).catch(({ message }) => noProgram(protocol, message))
}

function noProgram(protocol: string, reason: string): never {
  const program = protocol === 'mailto:' ? 'mail program' : 'browser'
  throw new Error(`Your desktop could not open the address. Set a default ${program} there and try again. (${reason})`)
}

/** Selects the file in the file manager, or opens its folder where none can select. */
export async function showFile(sessionBus: SessionBus, file: string): Promise<void> {
  if (process.platform === 'darwin') return await launch('open', ['-R', file])
  if (process.platform === 'win32') return await launch('explorer', ['/select,', file], [0, 1]) // 1 means well, too
  if (!(await selectFile(sessionBus, file))) await launch('xdg-open', [path.dirname(file)])
}

async function selectFile(sessionBus: SessionBus, file: string): Promise<boolean> {
  const bus = await sessionBus()
  const name = 'org.freedesktop.FileManager1'
  const call = { destination: name, path: '/org/freedesktop/FileManager1', interface: name }
  const body = [[pathToFileURL(file).href], '']
  const startMs = 5000 // it may have to start first
  const shown = bus?.invoke({ ...call, member: 'ShowItems', signature: 'ass', body }, { timeout: startMs })
  return (
    (await shown?.then(
      () => true,
      () => false,
    )) ?? false
  )
}

/** Starts a program that outlives us. Fails when it is missing or soon ends with an error. */
async function launch(program: string, args: readonly string[], goodCodes = [0]): Promise<void> {
  const child = spawn(program, args, { detached: true, stdio: 'ignore' })
  const ended = Promise.withResolvers<void>()
  child.on('error', ended.reject)
  child.on('exit', (code) => {
    if (code !== null && goodCodes.includes(code)) ended.resolve()
    else ended.reject(new Error(`${program} ended with code ${code}.`))
  })
  child.unref()
  const isRunning = setTimeout(ended.resolve, 3000) // it may stay for as long as the browser that it had to start
  await ended.promise.finally(() => clearTimeout(isRunning))
}
