import { mapBounded } from '@tolvane/core/bounded.ts'
import type { MessageInput, SyncContext, SyncPage } from '@tolvane/core/mail-source.ts'
import type { CurrentMessages } from './current-messages.ts'
import { type DeltaEntry, isRemoved } from './delta.ts'
import type { GraphMessage } from './graph-records.ts'
import { MESSAGE_FIELDS, type MessageReader } from './message-reader.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/** What a page of the sync says of messages. */
export type News = Pick<SyncPage, 'upserts' | 'removed' | 'unread'>

export interface NewsOptions {
  readonly reader: MessageReader
  readonly current: CurrentMessages
  readonly context: SyncContext
  /** The ids of the watched folders. */
  readonly watched: ReadonlySet<string>
  /** Until when all changes of the mailbox are known. */
  readonly knownUntil?: string
}

/** Makes news of what Outlook tells in one pass. It remembers what was told, since a feed and others may tell the same. */
export class NewsReader {
  readonly #options: NewsOptions
  /** The messages that were told of, each as its feed last told of it. */
  readonly #told = new Map<string, Pick<DeltaEntry, '@odata.etag' | 'isRead'>>()

  constructor(options: NewsOptions) {
    this.#options = options
  }

  /** A feed may repeat a message, or list it once more after it began again. */
  async ofFeed(entries: readonly DeltaEntry[]): Promise<News> {
    const news = entries.filter((entry) => {
      const isRepeated = this.#isTold(entry)
      this.#told.set(entry.id, { '@odata.etag': entry['@odata.etag'], isRead: entry.isRead })
      return !isRepeated
    })
    const { reader, context } = this.#options
    return this.#sorted(
      await mapBounded(news, 3, (entry) =>
        isWhole(entry) ? reader.messageInput(entry, context) : this.#standing(entry.id),
      ),
    )
  }

  /** Of messages to which something has happened, as they are now. */
  async ofMessages(ids: readonly string[]): Promise<News> {
    return this.#sorted(await mapBounded(ids, 3, (id) => this.#standing(id)))
  }

  /**
   * Whether no feed has told of the message as it is now, though it belongs to the mirror. An earlier pass that broke off may
   * have stored what its feeds had told.
   */
  isMissed(message: GraphMessage): boolean {
    const { id, parentFolderId: folderId, conversationId: threadId, receivedDateTime: receivedAt, isRead } = message
    const isStored = this.#options.context.isMirroredAs?.(id, folderId ?? '', isRead === true) === true
    return !isStored && !this.#isTold(message) && this.#isOurs({ ...message, folderId, threadId, receivedAt })
  }

  /** Something may have happened to the message since its feed told of it. A read mark may keep the etag. */
  #isTold({ id, '@odata.etag': etag, isRead }: DeltaEntry): boolean {
    const told = this.#told.get(id)
    return !!etag && told?.['@odata.etag'] === etag && (told.isRead ?? isRead) === isRead
  }

  /** The feed says neither where a removed message went nor all of a changed one. */
  async #standing(id: string): Promise<MessageInput | Missing> {
    const message = await this.#options.current.read(id)
    if (message === 'unreadable') return { id, isUnreadable: true }
    return message !== 'gone' && this.#isOurs(message) ? message : { id, isUnreadable: false }
  }

  /** What lies in the watched folders, and wherever they lie, mail that the mirror holds and new answers. */
  #isOurs(message: Whereabouts): boolean {
    const { watched, context } = this.#options
    const { isMirrored = () => true } = context
    return watched.has(message.folderId ?? '') || isMirrored(message.id) || this.#isNewAnswer(message)
  }

  /** A rule may file one anywhere. Old mail of the conversation lies there too, and a mark set on it is no news. */
  #isNewAnswer({ threadId, receivedAt, isDraft }: Whereabouts): boolean {
    const { knownUntil = '', context } = this.#options
    const isOld = Date.parse(knownUntil) - Date.parse(receivedAt ?? '') > DAY_MS
    return !isDraft && !isOld && context.isKnownConversation?.(threadId ?? '') === true
  }

  #sorted(news: readonly (MessageInput | Missing)[]): News {
    const { givenUp } = this.#options.reader.requests
    return {
      upserts: news.filter((each): each is MessageInput => !isMissing(each)),
      removed: news.filter((each) => isMissing(each) && !each.isUnreadable).map(({ id }) => ({ id })),
      unread: news.map(({ id }) => id).filter((id) => givenUp.has(id)),
    }
  }
}

interface Whereabouts {
  readonly id: string
  readonly folderId?: string | null
  readonly threadId?: string | null
  readonly receivedAt?: string | null
  readonly isDraft?: boolean | null
}

interface Missing {
  readonly id: string
  /** Else it is gone. */
  readonly isUnreadable: boolean
}

const isMissing = (news: MessageInput | Missing): news is Missing => 'isUnreadable' in news

/** Of a message that it has told before, the feed gives only what changed. */
function isWhole(entry: DeltaEntry): boolean {
  return !isRemoved(entry) && MESSAGE_FIELDS.every((field) => field in entry)
}
