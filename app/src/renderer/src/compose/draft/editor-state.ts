import { formatAddressList, parseAddressList } from '#shared/compose/address-list.ts'
import type { ComposeDraftView, SaveComposeDraftRequest } from '#shared/views/compose.ts'

/** The fields as they are typed. Recipients become a list only in a save, so that half an address stays as it is. */
export interface EditorState {
  readonly to: string
  readonly cc: string
  readonly bcc: string
  readonly subject: string
  readonly bodyText: string
}

export const EMPTY_EDITOR: EditorState = { to: '', cc: '', bcc: '', subject: '', bodyText: '' }

export function editorOf({ to, cc, bcc, subject, bodyText }: ComposeDraftView): EditorState {
  return { to: formatAddressList(to), cc: formatAddressList(cc), bcc: formatAddressList(bcc), subject, bodyText }
}

/** What a save of the text asks for. */
export function editedFields(editor: EditorState): Omit<SaveComposeDraftRequest, 'id' | 'expectedRevision'> {
  const { to, cc, bcc, subject, bodyText } = editor
  return { to: parseAddressList(to), cc: parseAddressList(cc), bcc: parseAddressList(bcc), subject, bodyText }
}
