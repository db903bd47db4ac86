/*
 * Reads what the Composer sends about drafts into typed requests. Nothing is refused here: a value
 * of the wrong shape becomes undefined or a default.
 */
import type { CreateComposeDraftRequest, SaveComposeDraftRequest } from '#shared/views/compose.ts'
import type { AddressView } from '#shared/views/values.ts'
import { asChoice, asFields, asId, asText } from './arguments.ts'

/**
 * An unknown mode starts a new mail, and only a real true asks for reuse.
 */
export function asNewDraft(value: unknown): CreateComposeDraftRequest {
  const { mode, threadId, sourceMessageId, reuse } = asFields(value)
  return {
    mode: asChoice(mode, ['reply', 'reply_all', 'forward', 'nudge']) ?? 'new',
    threadId: asText(threadId),
    sourceMessageId: asText(sourceMessageId),
    reuse: reuse === true,
  }
}

/**
 * Undefined means that a field was not sent in a usable shape. An empty list or text stays as it
 * is, so clearing a field can be told from leaving it out.
 */
export function asDraftChange(value: unknown): SaveComposeDraftRequest {
  const { id, expectedRevision, to, cc, bcc, subject, bodyText, includeOriginalAttachments } = asFields(value)
  return {
    id: asId(id),
    expectedRevision: asRevision(expectedRevision),
    to: asAddresses(to),
    cc: asAddresses(cc),
    bcc: asAddresses(bcc),
    subject: asText(subject),
    bodyText: asText(bodyText),
    includeOriginalAttachments:
      typeof includeOriginalAttachments === 'boolean' ? includeOriginalAttachments : undefined,
  }
}

/** No draft has the revision 0, so what is no number is refused as one that is out of date. */
export function asRevision(value: unknown): number {
  return typeof value === 'number' ? value : 0
}

function asAddresses(value: unknown): AddressView[] | undefined {
  if (!Array.isArray(value)) return undefined
  // An entry that is no record stays in the list with neither name nor address, so the number of
  // entries doesn't change.
  return value.map(asFields).map(({ name, address }) => ({ name: asText(name), address: asText(address) }))
}
