import type { JsonSchema } from '@tolvane/providers/provider.ts'

/** An object as strict routes want it: every field there, and none beside them. */
export function strictObject(properties: Readonly<Record<string, JsonSchema>>): JsonSchema {
  return { type: 'object', properties, required: Object.keys(properties), additionalProperties: false }
}

/** The answer about several items: a list in which each entry says by its number which item it is for. */
export function strictList(
  name: string,
  description: string,
  numbered: 'thread' | 'task',
  properties: Readonly<Record<string, JsonSchema>>,
): JsonSchema {
  const number = {
    type: 'integer',
    description: `The number of the ${numbered} that this entry is for, as labelled in the input.`,
  }
  return strictObject({
    [name]: { type: 'array', description, items: strictObject({ [numbered]: number, ...properties }) },
  })
}
