import { NUMBERS, type Schema } from './made-up-answer.ts'

type Entry = Readonly<Record<string, unknown>>

/**
 * What models make of an answer's form, however right its content is. Text is what the model writes in place of the
 * answer, anything else the answer itself.
 *
 *     agents.claude.change({ answersAs: 'numbered from 0' })
 */
export const ANSWER_FORMS = {
  'in a code fence': (answer) => `\`\`\`json\n${JSON.stringify(answer, null, 2)}\n\`\`\``,
  'after a friendly sentence': (answer) => `Happy to help! Here is what I found:\n\n${JSON.stringify(answer)}`,
  'cut off in the middle': (answer) => {
    const text = JSON.stringify(answer)
    return text.slice(0, text.length / 2)
  },
  'numbered from 0': (answer) =>
    withEntries(answer, (entries, field) => entries.map((entry) => ({ ...entry, [field]: Number(entry[field]) - 1 }))),
  shuffled: (answer) => withEntries(answer, (entries) => entries.toReversed()),
  'with one item twice': (answer) =>
    withEntries(answer, ([first, second, ...rest], field) => [
      first,
      second,
      ...rest,
      { ...second, [field]: first[field] },
    ]),
  'with one item left out': (answer) => withEntries(answer, ([first, , ...rest]) => [first, ...rest]),
  'with null for an empty list': (answer) =>
    changed(answer, (value) => (Array.isArray(value) && value.length === 0 ? null : value)),
  'with "" for null': (answer) => changed(answer, (value) => value ?? ''),
  'with numbers as text': (answer) => changed(answer, (value) => (typeof value === 'number' ? `${value}` : value)),
  'with "FYI" for fyi': (answer, schema) => {
    const names = namesIn(schema)
    return changed(answer, (value) =>
      names.includes(value) ? String(value).replaceAll('_', ' ').toUpperCase() : value,
    )
  },
  'with "next Friday" for a date': (answer) =>
    changed(answer, (value) => (/^\d{4}-\d\d-\d\d/.test(String(value)) ? 'next Friday' : value)),
} satisfies Record<string, (answer: unknown, schema: Schema) => unknown>

export type AnswerForm = keyof typeof ANSWER_FORMS

/** Changes the entries of an answer about several items. One about a single item stays. */
function withEntries(answer: unknown, change: (entries: readonly Entry[], numbered: string) => unknown): unknown {
  const fields = Object.entries(answer as Entry).map(([name, list]) => {
    const entries: readonly Entry[] = Array.isArray(list) ? list : []
    const numbered = NUMBERS.find((field) => entries[0]?.[field] !== undefined)
    return [name, numbered ? change(entries, numbered) : list]
  })
  return Object.fromEntries(fields)
}

/** Changes everything in the answer, the outermost first. */
function changed(value: unknown, change: (value: unknown) => unknown): unknown {
  const own = change(value)
  if (Array.isArray(own)) return own.map((item) => changed(item, change))
  if (typeof own !== 'object' || own === null) return own
  return Object.fromEntries(Object.entries(own).map(([name, part]) => [name, changed(part, change)]))
}

/** The names that the schema lets fields choose from. */
function namesIn(schema: Schema): unknown[] {
  const parts = [...Object.values(schema.properties ?? {}), ...(schema.items ? [schema.items] : [])]
  return [...(schema.enum ?? []), ...parts.flatMap(namesIn)]
}
