/*
 * Describes a mailbox message and builds the values that go into one. A record starts from
 * defaults, over which the caller's fields are laid, with fresh random ids where none are given.
 * Records are changed in place later: the mailbox log stamps the time and change key on the same
 * object, while the ids stay fixed. Times are kept as text, which the queries sort and compare
 * directly, so they should all have the form that wholeSeconds() gives.
 */
import { randomUUID } from 'node:crypto'

export interface GraphRecipient {
  readonly emailAddress: { readonly name?: string; readonly address?: string }
}

/** A message in the service's own words. */
export interface GraphRecord {
  readonly id: string
  readonly conversationId: string
  readonly internetMessageId: string
  /**
   * The mailbox log copies this at the moment of logging. For the old folder's feed to show that a
   * message left, that has to be logged before this changes, and the arrival in the new folder
   * after.
   */
  parentFolderId: string
  subject: string
  bodyPreview: string
  body: { readonly contentType: string; readonly content: string }
  from?: GraphRecipient
  sender?: GraphRecipient
  replyTo: readonly GraphRecipient[]
  toRecipients: readonly GraphRecipient[]
  ccRecipients: readonly GraphRecipient[]
  bccRecipients: readonly GraphRecipient[]
  receivedDateTime: string
  sentDateTime: string
  /** The service counts whole seconds. */
  lastModifiedDateTime: string
  /** Another one after each change. */
  changeKey: string
  isRead: boolean
  isDraft: boolean
  hasAttachments: boolean
  readonly webLink: string
  internetMessageHeaders: readonly { readonly name: string; readonly value: string }[]
  singleValueExtendedProperties: readonly { readonly id: string; readonly value: string }[]
}

/** What isn't given is empty, and the message stands alone in its conversation. */
export function messageRecord(given: Partial<GraphRecord> & Pick<GraphRecord, 'parentFolderId'>): GraphRecord {
  // Taken out first because other defaults need them: the link contains the id, and the time of
  // sending is that of receipt unless given.
  const { id = newId('message'), receivedDateTime = '' } = given
  // The given fields come last and win over the defaults. Leave a field out rather than pass
  // undefined, which would overwrite its default.
  return {
    id,
    conversationId: newId('conversation'),
    internetMessageId: `<${randomUUID()}@outlook.example>`,
    subject: '',
    bodyPreview: '',
    body: { contentType: 'text', content: '' },
    sender: given.from,
    replyTo: [],
    toRecipients: [],
    ccRecipients: [],
    bccRecipients: [],
    receivedDateTime,
    sentDateTime: receivedDateTime,
    lastModifiedDateTime: '',
    changeKey: '',
    isRead: false,
    isDraft: false,
    hasAttachments: false,
    webLink: `https://outlook.office365.com/owa/?ItemID=${id}`,
    internetMessageHeaders: [],
    singleValueExtendedProperties: [],
    ...given,
  }
}

export function recipient(text: string): GraphRecipient {
  const [, name, address] = /^(.*?)\s*<(.+)>$/.exec(text) ?? [text, '', text]
  return { emailAddress: { name: name || address, address } }
}

export function preview(body: string): string {
  // The first cut limits how much text the patterns have to go through. Style blocks are tried
  // before single tags, or their rules would stay behind as text. Each tag becomes a space, so
  // that "<td>A</td><td>B</td>" gives "A B" and not "AB". Only then are the 255 characters
  // counted, so markup and runs of spaces don't use them up.
  return body
    .slice(0, 2000)
    .replace(/<style.*?<\/style>|<[^>]*>/gs, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, 255)
}

/**
 * Cuts the fraction off and doesn't round: 09:00:00.999 stays 09:00:00Z. Text with another offset
 * is converted to UTC, and an invalid time throws a RangeError.
 */
export function wholeSeconds(time: Date | string): string {
  return new Date(time).toISOString().replace(/\.\d+Z$/, 'Z')
}

/** Ids as the service makes them: long, and with signs that a path has to escape. */
export function newId(kind: string): string {
  // The slash would split a path in two, and a plus sign can be read as a space in a query, so
  // callers have to encode the id. It is random, so tests can't expect a fixed one.
  return `AAkALg${kind}/${randomUUID().replaceAll('-', '')}+AAA=`
}
