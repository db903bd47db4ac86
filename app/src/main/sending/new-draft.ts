import type { Db } from '@tolvane/core/db/store.ts'
import type { ComposeMode } from '@tolvane/core/mail-source.ts'
import type { CreateComposeDraft } from '@tolvane/core/repos/compose/compose.ts'
import { type ComposeAddress, parseComposeAddresses } from '@tolvane/core/repos/compose/compose-addresses.ts'
import { signInAddresses } from '@tolvane/core/repos/mailbox/own-addresses.ts'
import type { CreateComposeDraftRequest } from '#shared/views/compose.ts'
import { type ComposeSourceRow, composeSource } from './compose-source.ts'

export interface DraftAccount {
  readonly id: string
  /** The user's own on the draft's thread, in lower case: nobody writes to themselves by answering. */
  readonly ownAddresses: ReadonlySet<string>
}

/** A new draft with its recipients and subject. The body is empty: it holds the user's own words and nothing else. */
export function composeDraftInput(
  db: Db,
  { mode, threadId, sourceMessageId }: CreateComposeDraftRequest,
  account: DraftAccount,
): CreateComposeDraft {
  const source = composeSource(db, threadId, sourceMessageId)
  if (!source && mode !== 'new') throw new Error('Open a conversation before starting this draft.')
  return {
    accountId: account.id,
    mode,
    ...(threadId && { threadId }),
    ...(source && { sourceMessageId: source.id }),
    ...recipients(mode, source, account.ownAddresses, signInAddresses(db)),
    subject: composeSubject(mode, source?.subject ?? ''),
  }
}

function recipients(
  mode: ComposeMode,
  source: ComposeSourceRow | null,
  accountAddresses: ReadonlySet<string>,
  signInNames: ReadonlySet<string>,
): { to: ComposeAddress[]; cc: ComposeAddress[] } {
  if (!source || mode === 'new' || mode === 'forward') return { to: [], cc: [] }
  const sentTo = parseComposeAddresses(source.to_json)
  const from = source.from_address?.toLowerCase() ?? ''
  const isToUser = !signInNames.has(from) && isWrittenToUser(from, sentTo, accountAddresses)
  const ownAddresses = isToUser ? accountAddresses.difference(new Set([from])) : accountAddresses
  const followsUp = !isToUser && isFollowUp(source, ownAddresses)
  const sender = followsUp ? [] : replyAddresses(source)
  if (mode !== 'reply_all') {
    const to = uniqueComposeAddresses(sender.length > 0 ? sender : sentTo, ownAddresses)
    return { to: followsUp ? to : to.slice(0, 1), cc: [] }
  }
  const to = uniqueComposeAddresses([...sender, ...sentTo], ownAddresses)
  const inTo = to.flatMap(({ address }) => address?.toLowerCase() ?? [])
  return { to, cc: uniqueComposeAddresses(parseComposeAddresses(source.cc_json), ownAddresses.union(new Set(inTo))) }
}

/**
 * Whether only the user stands in To, at another address than it came from. Then its sender is answered, even if the mail passes
 * for the user's own: a colleague can write from the same address, and a copy of theirs lie under Sent.
 */
function isWrittenToUser(from: string, sentTo: readonly ComposeAddress[], ownAddresses: ReadonlySet<string>): boolean {
  const readers = sentTo.map(({ address = '' }) => address.toLowerCase())
  return readers.length > 0 && readers.every((address) => address !== from && ownAddresses.has(address))
}

/** Who answers their own mail goes on writing to the people that it went to, unless it names others for the answer. */
function isFollowUp({ is_from_me, from_address, reply_to_json }: ComposeSourceRow, ownAddresses: ReadonlySet<string>) {
  const isOwn = (address = '') => ownAddresses.has(address.toLowerCase())
  const isFromUser = is_from_me === 1 || isOwn(from_address ?? '')
  return isFromUser && parseComposeAddresses(reply_to_json).every(({ address }) => isOwn(address))
}

/** Where the sender wants answers to go. */
function replyAddresses({ reply_to_json, from_name, from_address }: ComposeSourceRow): ComposeAddress[] {
  const replyTo = parseComposeAddresses(reply_to_json)
  if (replyTo.length > 0) return replyTo
  return from_address ? [{ ...(from_name && { name: from_name }), address: from_address }] : []
}

/** In the place of recipients, on a mail that came by Bcc: "undisclosed-recipients:;". */
const NOBODY = /:\s*;?$/

/** The first of each address, or of each name without one. */
function uniqueComposeAddresses(addresses: readonly ComposeAddress[], excluded: ReadonlySet<string>): ComposeAddress[] {
  const seen = new Set(['', ...excluded])
  return addresses.filter(({ name, address }) => {
    const key = (address || name || '').trim().toLowerCase()
    const isNew = !seen.has(key) && !NOBODY.test(key)
    seen.add(key)
    return isNew
  })
}

/** What a mail of that mode is called, after the one that it answers or forwards. */
export function composeSubject(mode: ComposeMode, original: string): string {
  const subject = original.replace(/[\r\n]+/g, ' ') // no mail leaves with a line break there, and the composer shows none
  if (mode === 'new') return subject
  if (mode === 'forward') return /^fwd?:/i.test(subject) ? subject : `Fwd: ${subject}`
  return /^re:/i.test(subject) ? subject : `Re: ${subject}`
}
