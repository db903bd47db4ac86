const ADDRESS = String.raw`[^<>\s@]+@[^<>\s@]+`
const BARE_ADDRESS = new RegExp(`^${ADDRESS}$`)
const NAMED_ADDRESS = new RegExp(`^([^]*)<(${ADDRESS})>$`)

/** Takes apart what mail and models write for a person: "Ana Keller", "ana@kestrel.example" or both, the latter in brackets. */
export function readPerson(text: string): { readonly name: string; readonly address: string } {
  const person = text.trim()
  const [, name = person, address = ''] = NAMED_ADDRESS.exec(person) ?? []
  return BARE_ADDRESS.test(person) ? { name: '', address: person } : { name: name.trim(), address }
}

/** For comparing: people's names come in all spacings and cases. */
export function normaliseName(name: string): string {
  return name.trim().replace(/\s+/g, ' ').toLowerCase()
}
