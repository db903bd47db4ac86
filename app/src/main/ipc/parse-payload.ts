import { parseStored } from '@tolvane/core/stored-json.ts'
import { asFields } from './arguments.ts'

/** What was recorded with a journal entry. A damaged payload reads as empty, so that it never fails a whole list. */
export function parsePayload(text: string): Readonly<Record<string, unknown>> {
  return asFields(parseStored(text))
}
