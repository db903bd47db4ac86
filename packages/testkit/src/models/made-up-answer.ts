/** What a test lets a model know: about mail that holds the text, it answers these fields so. */
export interface Knowledge {
  readonly about: string
  readonly answers: Readonly<Record<string, unknown>>
}

/** As much of JSON Schema as the agents use. */
export interface Schema {
  readonly type?: string | readonly string[]
  readonly enum?: readonly unknown[]
  readonly anyOf?: readonly Schema[]
  readonly properties?: Readonly<Record<string, Schema>>
  readonly required?: readonly string[]
  readonly additionalProperties?: unknown
  readonly items?: Schema
}

/**
 * An answer in the schema's shape, with one entry for each numbered thread or task of the prompt. The same mail gets
 * the same answer every time, other mail another one.
 */
export function madeUpAnswer(schema: Schema, prompt: string, knowledge: readonly Knowledge[] = []): unknown {
  const answer = (part: Schema, name: string, text: string): unknown => {
    const chance = chanceOf(name + subjectOf(text))
    if (part.enum) return part.enum[Math.floor(chance * part.enum.length)]
    if (part.anyOf || typeof part.type !== 'string') return null
    switch (part.type) {
      case 'object':
        return {
          ...Object.fromEntries(fieldsOf(part).map(([field, its]) => [field, answer(its, field, text)])),
          ...knownFields(part, text, knowledge),
        }
      case 'array': {
        const number = NUMBERS.find((field) => part.items?.properties?.[field])
        if (!part.items || !number) return []
        const { items } = part
        return numberedBlocks(text).map((block) => ({
          ...(answer(items, name, block.text) as object),
          [number]: block.number,
        }))
      }
      case 'integer':
        return Math.round(chance * 100)
      case 'number':
        return 0.75 + Math.round(chance * 20) / 100 // A confidence that the agents act on.
      case 'boolean':
        return false
      default:
        return `A made-up ${name.replaceAll('_', ' ')} about “${subjectOf(text)}”.`
    }
  }
  return answer(schema, '', prompt)
}

/** What a model with strict schemas refuses in one, or null. */
export function schemaFault(schema: Schema, path = 'schema'): string | null {
  const fields = fieldsOf(schema)
  if ([schema.type].flat().includes('object')) {
    if (schema.additionalProperties !== false) return `${path}: 'additionalProperties' is required to be false`
    const missing = fields.find(([field]) => !schema.required?.includes(field))
    if (missing) return `${path}: 'required' must name every field, but ${missing[0]} is missing`
  }
  for (const [keyword, value] of Object.entries(schema)) {
    const isTaken = keyword === 'minItems' && value <= 1
    if (BOUNDS.has(keyword) && !isTaken) return `${path}: '${keyword}' of ${value} is not supported`
  }
  const parts: (readonly [string, Schema | undefined])[] = [
    ...fields,
    ['items', schema.items],
    ...(schema.anyOf ?? []).map((part, index) => [`anyOf.${index}`, part] as const),
  ]
  for (const [name, part] of parts) {
    const fault = part && schemaFault(part, `${path}.${name}`)
    if (fault) return fault
  }
  return null
}

/** Lengths, ranges and patterns. Such a bound belongs into the description, and the caller has to see to it. */
const BOUNDS = new Set([
  ...['minItems', 'maxItems', 'minLength', 'maxLength', 'pattern'],
  ...['minimum', 'maximum', 'exclusiveMinimum', 'exclusiveMaximum', 'multipleOf'],
])

/** The fields by which a batched answer says what each entry is for. */
export const NUMBERS = ['thread', 'task']

function fieldsOf(schema: Schema): [string, Schema][] {
  return Object.entries(schema.properties ?? {})
}

function knownFields(schema: Schema, text: string, knowledge: readonly Knowledge[]): Record<string, unknown> {
  const known = knowledge.filter(({ about }) => text.includes(about)).flatMap(({ answers }) => Object.entries(answers))
  return Object.fromEntries(known.filter(([field]) => schema.properties?.[field]))
}

function numberedBlocks(text: string): { number: number; text: string }[] {
  const marked = [...text.matchAll(/^═+ (?:Thread|Task) (\d+)\b/gm)]
  const starts = marked.length > 0 ? marked : [...text.matchAll(/^(?:Thread|Task) (\d+):/gm)]
  return starts.map((start, index) => ({
    number: Number(start[1]),
    text: text.slice(start.index, starts[index + 1]?.index),
  }))
}

export function subjectOf(text: string): string {
  return /^Subject: (.+)$/m.exec(text)?.[1] ?? 'your mail'
}

/** From 0 up to 1, always the same for the same text. */
export function chanceOf(text: string): number {
  let hash = 0
  for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) >>> 0
  return hash / 2 ** 32
}
