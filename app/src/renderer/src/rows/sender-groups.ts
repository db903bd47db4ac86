import type { MailListItem } from '#shared/views/mail.ts'

/** One sender's share of the rows that a screen has. */
export interface SenderGroup {
  readonly key: string
  /** As the sender signed the newest of the messages. */
  readonly name: string
  readonly domain: string | undefined
  /** The newest first. */
  readonly messages: readonly MailListItem[]
  readonly threads: number
  /** Threads that an agent watches and that wait for the user. */
  readonly awaiting: number
  /** Threads that no agent watches. */
  readonly untracked: number
  readonly newestAt: string
}

type Sender = Pick<MailListItem, 'fromName' | 'fromAddress'>

/** The address, since people sign with several names. */
export function senderKey({ fromAddress, fromName }: Sender): string {
  return fromAddress?.trim().toLowerCase() || fromName?.trim().toLowerCase() || '(unknown)'
}

export function domainOf(address: string | null | undefined): string | undefined {
  if (!address?.includes('@')) return undefined
  return (
    address
      .slice(address.lastIndexOf('@') + 1)
      .trim()
      .toLowerCase() || undefined
  )
}

export function senderName(name: string | null | undefined, address: string | null | undefined): string {
  return name?.trim() || address?.trim() || '(unknown sender)'
}

/** For the tile of a sender. What is neither letter nor numeral, such as the quotes around a name, parts words. */
export function initialsOf(name: string): string {
  const words = name.match(/[\p{L}\p{N}]+/gu)
  if (!words) return '??'
  const letters = words.length === 1 ? [...words[0]].slice(0, 2) : words.slice(0, 2).map((word) => [...word][0])
  return letters.join('').toUpperCase()
}

/** Whoever wrote last comes first, however much the others wrote. */
export function groupBySender(rows: readonly MailListItem[]): SenderGroup[] {
  const groups = [...Map.groupBy(rows, senderKey)].map(([key, messages]) => groupOf(key, messages))
  return groups.sort((a, b) => b.newestAt.localeCompare(a.newestAt))
}

function groupOf(key: string, rows: readonly MailListItem[]): SenderGroup {
  const messages = rows.toSorted((a, b) => b.receivedAt.localeCompare(a.receivedAt))
  const [newest] = messages as [MailListItem] // a group has what made it
  const threadsOf = (some: readonly MailListItem[]) => new Set(some.map(({ threadId }) => threadId)).size
  return {
    key,
    name: senderName(newest.fromName, newest.fromAddress),
    domain: domainOf(newest.fromAddress),
    messages,
    threads: threadsOf(messages),
    awaiting: threadsOf(messages.filter(({ tracked, threadStatus }) => tracked && threadStatus === 'awaiting_me')),
    untracked: threadsOf(messages.filter(({ tracked }) => !tracked)),
    newestAt: newest.receivedAt,
  }
}
