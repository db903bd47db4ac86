import { isRecord } from '../../stored-json.ts'

/** Reads one stored field. What is missing or can't be used gives the field's default. */
export type FieldReader<Value> = (stored: unknown) => Value

export type FieldReaders<Settings> = { readonly [Field in keyof Settings]: FieldReader<Settings[Field]> }

/** Reads a record field by field: whatever damaged one setting, the user keeps the others. */
export function readFields<Settings>(readers: FieldReaders<Settings>, stored: unknown): Settings {
  const fields = isRecord(stored) ? stored : {}
  const read = Object.entries<FieldReader<unknown>>(readers).map(([name, reader]) => [name, reader(fields[name])])
  return Object.fromEntries(read) // each field by the reader that its type asks for
}

export function flag(fallback: boolean): FieldReader<boolean> {
  return (stored) => (typeof stored === 'boolean' ? stored : fallback)
}

export function oneOf<const Choice>(choices: readonly Choice[], fallback: NoInfer<Choice>): FieldReader<Choice> {
  return (stored) => choices.find((choice) => choice === stored) ?? fallback
}

/** Takes any number: one that is out of bounds is brought inside. */
export function wholeNumber(fallback: number, lowest: number, highest: number): FieldReader<number> {
  return (stored) =>
    Number.isFinite(stored) ? Math.max(lowest, Math.min(highest, Math.trunc(stored as number))) : fallback
}

/** Leaves out what a list may not hold. */
export function listOf<Item>(
  isItem: (value: unknown) => value is Item,
  fallback: readonly Item[] = [],
): FieldReader<readonly Item[]> {
  return (stored) => (Array.isArray(stored) ? stored.filter(isItem) : fallback)
}

export function among<const Choice>(choices: readonly Choice[]): (value: unknown) => value is Choice {
  return (value): value is Choice => choices.some((choice) => choice === value)
}
