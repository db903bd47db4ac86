import { readFileSync } from 'node:fs'
import { networkInterfaces } from 'node:os'

/** Whether the machine has a way out. It says nothing of any one server. */
export function isOnline(): boolean {
  const live = networkInterfaces() // lists only those that are up and have a link
  if (process.platform === 'linux') return defaultRoutes().some((name) => name in live)
  const addresses = Object.values(live).flatMap((list) => list ?? [])
  return addresses.some(({ internal, address }) => !internal && !/^(169\.254\.|fe80:)/i.test(address))
}

/** The interfaces that lead anywhere. One with an address alone may be a bridge to idle containers. */
function defaultRoutes(): string[] {
  const routes = table('/proc/net/route').filter((row) => row[1] === '00000000' && row[7] === '00000000')
  const routes6 = table('/proc/net/ipv6_route').filter((row) => /^0{32}$/.test(row[0] ?? '') && row[1] === '00')
  const names = [...routes.map((row) => row[0]), ...routes6.map((row) => row[9])]
  return names.filter((name) => name !== undefined && name !== 'lo') as string[]
}

function table(file: string): string[][] {
  try {
    const lines = readFileSync(file, 'latin1').trim().split('\n')
    return lines.map((line) => line.trim().split(/\s+/))
  } catch {
    return [] // this system has no such protocol
  }
}
