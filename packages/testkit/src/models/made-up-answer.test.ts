/*
 * Holds `schemaFault` to a table of schemas, each with null or the pattern that its message must
 * match. The helpers start from a schema without fault and change one spot, at the top, in a list,
 * in a field or within `anyOf`. Many patterns name the path as well, so the rows also show that
 * the search gets down to that spot.
 */
import { expect, test } from 'vitest'
import { type Schema, schemaFault } from './made-up-answer.ts'

/**
 * `changes` comes last, so it can replace even `required` and `additionalProperties`.
 */
const strict = (properties: Record<string, Schema>, changes: object = {}): Schema => ({
  type: 'object',
  properties,
  required: Object.keys(properties),
  additionalProperties: false,
  ...changes,
})
const list = (changes: object) => strict({ proposals: { type: 'array', items: strict({}), ...changes } })
const text = (changes: object) => strict({ note: { type: ['string', 'null'], ...changes } })
const score = (changes: object) => strict({ any: { anyOf: [{ type: 'integer', ...changes }, { type: 'null' }] } })

test.each([
  ['what the agents use', list({ minItems: 1, description: 'at most 8' }), null],
  ['a field that may be missing', strict({ a: { type: 'null' } }, { required: [] }), /^schema: 'required'/],
  ['fields beside the named ones', list({ items: strict({}, { additionalProperties: true }) }), /items: 'additional/],
  ['a longest list', list({ maxItems: 8 }), /^schema\.proposals: 'maxItems' of 8/],
  ['a list of two at least', list({ minItems: 2 }), /'minItems'/],
  ['a length', text({ maxLength: 120 }), /'maxLength'/],
  ['a pattern', text({ pattern: '^a' }), /'pattern'/],
  ['a range, one way or another', score({ minimum: 0 }), /any\.anyOf\.0: 'minimum'/],
])('a strict route judges %s', (_, schema, fault) => {
  if (fault === null) expect(schemaFault(schema)).toBeNull()
  else expect(schemaFault(schema)).toMatch(fault)
})
