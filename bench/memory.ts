import { readdirSync, readFileSync } from 'node:fs'

/** The memory of all that the process has started, with its fair share of what they have in common. Linux only. */
export function memoryBelow(pid: number): number {
  const children = runningProcesses().filter((other) => parentOf(other) === pid)
  return children.reduce((sum, child) => sum + memoryOf(child) + memoryBelow(child), 0)
}

/** In MB. */
export function memoryOf(pid: number): number {
  const [, kilobytes = '0'] = /^Pss:\s+(\d+)/m.exec(procFile(pid, 'smaps_rollup')) ?? []
  return Number(kilobytes) / 1024
}

function runningProcesses(): number[] {
  return readdirSync('/proc').map(Number).filter(Boolean)
}

function parentOf(pid: number): number {
  return Number(/^PPid:\s+(\d+)/m.exec(procFile(pid, 'status'))?.[1])
}

function procFile(pid: number, name: string): string {
  try {
    return readFileSync(`/proc/${pid}/${name}`, 'utf8')
  } catch {
    return '' // it has ended meanwhile
  }
}
