/*
 * Draws threads from one seeded random source and turns their letters into message inputs. Time
 * runs backwards: each thread gets the date of its last letter, and the earlier letters are dated
 * back from there. Both generators are lazy, so a thread is written only when a caller asks for
 * it. All draws share one Random, so an added or reordered draw changes the mail that follows for
 * the same seed.
 */
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { asText } from './body-forms.ts'
import { type Letter, type Person, writeThread } from './letters.ts'
import { Random } from './random.ts'

export interface Mailbox {
  /** The same seed gives the same mail. */
  readonly seed: number
  readonly accountId: string
  readonly me: Person
  /** When the newest message came. */
  readonly newest: Date
}

const MAILBOX: Mailbox = {
  seed: 1,
  accountId: 'account-1',
  me: { name: 'Robin Falk', address: 'robin.falk@tolvane.example' },
  newest: new Date('2026-03-02T08:30:00Z'),
}

const MINUTE_MS = 60_000

/** As many believable messages as asked for: the newest thread first, each thread from its beginning. */
export function* madeUpMail(count: number, mailbox: Partial<Mailbox> = {}): Generator<MessageInput> {
  let left = count
  for (const thread of madeUpThreads(mailbox)) {
    // Cuts the last thread down to its beginning: with 3 left and a thread of 5, 3 go out, left
    // falls to -2 and the loop ends.
    yield* thread.slice(0, left)
    left -= thread.length
    if (left <= 0) return
  }
}

/** One thread after the other, without end. */
export function* madeUpThreads(mailbox: Partial<Mailbox> = {}): Generator<MessageInput[]> {
  const settings = { ...MAILBOX, ...mailbox }
  const random = new Random(settings.seed)
  let lastAt = settings.newest.getTime()
  for (let number = 1; ; number++) {
    const threadId = `thread-${settings.seed}-${number}`
    const letters = writeThread(random, settings.me)
    yield postmarked(letters, lastAt, random).map((letter, index) => message(letter, threadId, index, settings))
    // The last letters of neighbouring threads lie less than an hour apart, while a gap within a
    // thread can reach 5000 minutes, so threads overlap in time.
    lastAt -= random.below(60 * MINUTE_MS)
  }
}

interface SentLetter extends Letter {
  readonly at: Date
}

/** Minutes to days lie between one letter of a thread and the next. */
function postmarked(letters: readonly Letter[], lastAt: number, random: Random): SentLetter[] {
  let at = lastAt
  return letters
    .toReversed()
    .map((letter) => {
      const sent = { ...letter, at: new Date(at) }
      // Steps back only after the letter is dated, so the last letter keeps lastAt itself. The
      // least gap of two minutes keeps the order strict.
      at -= random.between(2, random.pick([60, 600, 5000])) * MINUTE_MS
      return sent
    })
    .toReversed()
}

function message(
  letter: SentLetter,
  threadId: string,
  index: number,
  { accountId, me, newest }: Mailbox,
): MessageInput {
  const { from, to, subject, blocks, attached, at } = letter
  const id = `${threadId}-${index + 1}`
  const bodyRich = { version: 1, blocks } as const
  const bodyText = asText(bodyRich)
  // Compares identity, not content: a letter of one's own has to carry the very object that went
  // into writeThread. An equal copy would land in the inbox.
  const isFromMe = from === me
  const folderId = isFromMe ? 'sent' : 'inbox'
  return {
    id,
    threadId,
    accountId,
    folderId,
    locationIds: [folderId],
    internetMessageId: `<${id}@${from.address.split('@')[1]}>`,
    from,
    replyTo: [],
    to: to.slice(0, 1),
    cc: to.slice(1),
    subject,
    preview: bodyText.slice(0, 200).replaceAll('\n', ' '),
    bodyText,
    bodyRich,
    receivedAt: at.toISOString(),
    isRead: isFromMe || newest.getTime() - at.getTime() > 3 * 24 * 60 * MINUTE_MS,
    isFromMe,
    hasAttachments: attached !== undefined,
    attachments: attached
      ? [{ id: `${id}-a1`, filename: attached, mimeType: 'application/pdf', sizeBytes: 180_000, isInline: false }]
      : [],
  }
}
