import { invalidEntries } from '#shared/compose/address-list.ts'
import type { EditorState } from '../draft/editor-state.ts'

/** As they stand on screen. */
export const ADDRESS_FIELDS = ['to', 'cc', 'bcc'] as const
export type AddressFieldName = (typeof ADDRESS_FIELDS)[number]

/** The fields that hold somebody whom Send would refuse. */
export function invalidFields(editor: Pick<EditorState, AddressFieldName>): AddressFieldName[] {
  return ADDRESS_FIELDS.filter((field) => invalidEntries(editor[field]).length > 0)
}

export interface AddressNote {
  readonly text: string
  /** Its row stays either way, so that nothing below moves when the field is left. */
  readonly visible: boolean
}

/** An address that is being typed is not yet wrong, unless Send was refused for it (`revealed`). */
export function addressNote(field: string, focused: boolean, revealed: boolean): AddressNote | null {
  const invalid = invalidEntries(field)
  if (invalid.length === 0) return null
  return { text: `Not an address: ${invalid.join(', ')}`, visible: revealed || !focused }
}

export interface CopyRows extends Pick<EditorState, 'cc' | 'bcc'> {
  readonly open: boolean
  /** The one with the focus. */
  readonly activeField: AddressFieldName | null
}

/** Never folds a row away from under the caret. */
export function showCopyRows({ open, cc, bcc, activeField }: CopyRows): boolean {
  return open || `${cc}${bcc}`.trim() !== '' || activeField === 'cc' || activeField === 'bcc'
}
