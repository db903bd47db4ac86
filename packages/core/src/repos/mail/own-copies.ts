import type { Db } from '../../db/store.ts'
import { parseComposeAddresses } from '../compose/compose-addresses.ts'
import { ownAddresses, signInAddresses } from '../mailbox/own-addresses.ts'

interface Recipients {
  readonly toJson: string
  readonly ccJson: string
}

/** A mail that lies in the mailbox twice, once as the user's own and once as somebody else's. */
interface DisputedMail extends Recipients {
  readonly accountId: string
  readonly threadId: string
  readonly ownId: string
  readonly othersId: string
  readonly fromAddress: string | null
  /** As the mail was sent. A list may have written another one into the copy that it sends back. */
  readonly replyToJson: string
}

/**
 * Settles who wrote mail whose copies disagree, because one of them lies under Sent, where all counts as the user's own. Either
 * they have written it to a list, and it came back like anybody's mail, perhaps from an address that is not known as theirs.
 * Then all copies are theirs. Or somebody has written it to the user, and another program has filed a copy under Sent, of which
 * a source can't always tell. Then none is. Returns the messages that turn out to be the user's own, each with its thread.
 */
export function recogniseOwn(db: Db, messageIds: readonly string[]): Map<string, string> {
  const recognised = new Map<string, string>()
  const disputed = disputedMail(db, messageIds)
  if (!disputed[0]) return recognised
  const addresses = ownAddresses(db, disputed[0].accountId, null) // a batch is of one mailbox
  const setOwn = db.prepare('UPDATE message SET is_from_me = ? WHERE id = ?')
  for (const mail of disputed) {
    if (isFromOthers(db, mail, addresses)) {
      setOwn.run(0, mail.ownId)
    } else {
      setOwn.run(1, mail.othersId)
      recognised.set(mail.othersId, mail.threadId)
    }
  }
  return recognised
}

function disputedMail(db: Db, messageIds: readonly string[]): DisputedMail[] {
  const disputed = db.prepare<unknown[], DisputedMail>(`
    SELECT own.account_id AS accountId, own.thread_id AS threadId, own.id AS ownId, others.id AS othersId,
           own.from_address AS fromAddress, own.reply_to_json AS replyToJson, own.to_json AS toJson, own.cc_json AS ccJson
      FROM json_each(?)
      CROSS JOIN message AS stored ON stored.id = value
      CROSS JOIN message AS copy INDEXED BY speed_message_list
              ON copy.thread_id = stored.thread_id AND copy.deleted_at IS NULL
             -- A conversation can have thousands of mails, and a moderated list takes days.
             AND copy.received_at BETWEEN date(stored.received_at, '-7 days') AND date(stored.received_at, '+7 days')
             AND copy.is_from_me <> stored.is_from_me AND lower(copy.from_address) = lower(stored.from_address)
             AND copy.internet_message_id = stored.internet_message_id
      JOIN message AS own ON own.rowid = iif(stored.is_from_me, stored.rowid, copy.rowid)
      JOIN message AS others ON others.rowid = iif(stored.is_from_me, copy.rowid, stored.rowid)
  `)
  return disputed.all(JSON.stringify(messageIds))
}

/** It went to the user, and not from an address of theirs. */
function isFromOthers(db: Db, mail: DisputedMail, addresses: ReadonlySet<string>): boolean {
  const author = (parseComposeAddresses(mail.replyToJson)[0]?.address ?? mail.fromAddress ?? '').toLowerCase()
  const readers = addresses.difference(new Set([author])) // some send all their mail to themselves as well
  if (!isTo(readers, mail) || signInAddresses(db).has(author)) return false
  // All that other programs have filed under Sent went to the user. What went to others alone, the user has written.
  const sent = lastSentFrom(db, mail.accountId, author)
  // But who mostly writes from there may copy all of it to the address that they sign in with.
  const isUsual = addresses.has(author)
  return sent.every((own) => isTo(readers, isUsual ? { ...own, ccJson: '[]' } : own))
}

/** Of the latest mail under Sent what is from that address. */
function lastSentFrom(db: Db, accountId: string, address: string): Recipients[] {
  const sent = db.prepare<unknown[], Recipients>(`
    SELECT toJson, ccJson
      FROM (SELECT from_address, to_json AS toJson, cc_json AS ccJson
              FROM message INDEXED BY speed_sent_mail
             WHERE is_from_me = 1 AND deleted_at IS NULL AND body_text <> '' AND account_id = ?
             ORDER BY received_at DESC LIMIT 100)
     WHERE lower(from_address) = ?
  `)
  return sent.all(accountId, address)
}

function isTo(addresses: ReadonlySet<string>, { toJson, ccJson }: Recipients): boolean {
  const recipients = [toJson, ccJson].flatMap(parseComposeAddresses)
  // What somebody puts behind a plus says only what the address is used for.
  return recipients.some(({ address = '' }) => addresses.has(address.toLowerCase().replace(/\+[^@]*/, '')))
}
