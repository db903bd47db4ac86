import type { MailAddress } from '../../mail-source.ts'
import { isRecord, parseStored } from '../../stored-json.ts'

/** A recipient as typed so far: the address may be half an address, or there is only a name. */
export type ComposeAddress = MailAddress

// Somewhere inside the domain stands a dot. The composer marks what fails this rule while the user types, and has its
// own copy of it: the two must agree.
const ADDRESS = /^[^\s@<>(),;:"]+@[^\s@<>(),;:"][^\s@<>(),;:".]*\.[^\s@<>(),;:"]+$/

/** Trims names and addresses and drops empty entries and repetitions. Nothing typed is refused before it is sent. */
export function normaliseAddresses(addresses: readonly ComposeAddress[]): ComposeAddress[] {
  const seen = new Set<string>()
  return addresses.map(trimmed).filter(({ name, address }) => {
    if (!name && !address) return false
    const key = (address ? `address ${address}` : `name ${name}`).toLowerCase()
    const isNew = !seen.has(key)
    seen.add(key)
    return isNew
  })
}

/** The entries that no mail can reach, as they were typed. */
export function invalidAddresses(addresses: readonly ComposeAddress[]): string[] {
  return addresses
    .map(trimmed)
    .filter(({ name, address }) => (address ? !ADDRESS.test(address) : name))
    .map(({ name, address }) => address ?? `${name} (no address)`)
}

/** Reads a stored list of recipients. An entry without name and address stays in it, as an empty one. */
export function parseComposeAddresses(json: string): ComposeAddress[] {
  const stored = parseStored(json)
  return Array.isArray(stored) ? stored.filter(isRecord).map(trimmed) : []
}

/** Each part is left out rather than empty. */
function trimmed(entry: { readonly name?: unknown; readonly address?: unknown }): ComposeAddress {
  const name = typeof entry.name === 'string' ? entry.name.trim() : ''
  const address = typeof entry.address === 'string' ? entry.address.trim() : ''
  return { ...(name && { name }), ...(address && { address }) }
}
