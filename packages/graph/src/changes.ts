import type { SyncContext, SyncPage, SyncScope } from '@tolvane/core/mail-source.ts'
import { CurrentMessages } from './current-messages.ts'
import { deltaPages, isRemoved } from './delta.ts'
import { filedAnswers } from './filed-answers.ts'
import { type FolderCursor, readCursor, writtenCursor } from './folder-cursor.ts'
import type { GraphClient } from './graph-client.ts'
import { isRefusal } from './graph-error.ts'
import type { GraphFolder } from './graph-records.ts'
import { folderPath, isGone, wholeList } from './graph-requests.ts'
import type { KeptFolders } from './kept-folders.ts'
import type { MessageReader } from './message-reader.ts'
import { NewsReader } from './news.ts'
import {
  changesSince,
  type KnownChanges,
  knownUpTo,
  latestChange,
  latestKnown,
  type RecentChanges,
} from './recent-changes.ts'

/** Messages in a page of those that are read one by one. */
const PAGE_SIZE = 50
/** So many of a folder that new mail must not wait for them. The next pass goes on. */
const MOST_ONE_BY_ONE = 1000

export interface Feed {
  readonly client: GraphClient
  readonly reader: MessageReader
  readonly keptFolders: KeptFolders
}

/**
 * One folder after the other, and then what their feeds left out. A folder that the user has deleted at the provider, or that
 * Outlook refuses to read, keeps no other waiting.
 */
export async function* changes(
  feed: Feed,
  scopes: readonly SyncScope[],
  context: SyncContext,
): AsyncGenerator<SyncPage> {
  if (scopes.length === 0) return
  const known =
    latestKnown(scopes.flatMap(({ cursor }) => readCursor(cursor)?.known ?? [])) ??
    (yield* newStart(feed, scopes, context))
  const pass = new Pass(feed, scopes, context, known)
  const refused: { readonly scope: SyncScope; readonly refusal: Error }[] = []
  for (const scope of scopes) {
    try {
      yield* pass.folder(scope)
    } catch (error) {
      if (!isRefusal(error)) throw error // no other folder could be read either
      if (!isGone(error)) refused.push({ scope, refusal: error })
    }
  }
  for (const { scope, refusal } of refused) {
    try {
      yield* pass.withoutFeed(scope, refusal)
    } catch (error) {
      if (!isRefusal(error)) throw error
      if (!isGone(error)) yield pass.refused(scope, error)
    }
  }
  yield* pass.elsewhere()
}

/**
 * Gives from when on all changes are known. Until a folder's cursor holds that, each pass begins here again: a first sync may be
 * cut off, or refused what rules have filed. Once it has listed a folder, another refusal is taken as final: else what they file
 * from now on would be missed, too.
 */
async function* newStart(
  feed: Feed,
  scopes: readonly SyncScope[],
  context: SyncContext,
): AsyncGenerator<SyncPage, KnownChanges | undefined> {
  const known = await latestChange(feed.client)
  if (!known) return undefined
  try {
    yield* filedAnswers(feed, scopes, context, known.until)
    return known
  } catch (error) {
    if (!isRefusal(error)) throw error
    console.warn('[graph] could not read what was filed outside the watched folders:', error)
    const isRefusedAgain = scopes.some(({ cursor }) => readCursor(cursor)?.isListing === false)
    return isRefusedAgain ? known : undefined
  }
}

/** One reading of all watched folders. */
class Pass {
  readonly #feed: Feed
  readonly #context: SyncContext
  readonly #known: KnownChanges | undefined
  readonly #news: NewsReader
  /** How far each scope has been read. */
  readonly #reached = new Map<SyncScope, FolderCursor>()
  #recent: Promise<RecentChanges | null> | null = null
  /** The last scope that was read to its end, and where it goes on. */
  #latest: { readonly scope: SyncScope; readonly cursor: FolderCursor } | null = null
  /** A folder was refused that could be read the last time. */
  #isNewlyRefused = false

  constructor(feed: Feed, scopes: readonly SyncScope[], context: SyncContext, known: KnownChanges | undefined) {
    this.#feed = feed
    this.#context = context
    this.#known = known
    const { client, reader, keptFolders } = feed
    this.#news = new NewsReader({
      reader,
      current: new CurrentMessages(client, reader, keptFolders.look(), context),
      context,
      watched: new Set(scopes.map(({ scope }) => scope)),
      knownUntil: known?.until,
    })
  }

  async *folder(scope: SyncScope): AsyncGenerator<SyncPage> {
    const folderId = scope.scope
    const stored = readCursor(scope.cursor)
    let isListing = stored?.isListing ?? true
    /** Null: the listing began in an earlier pass. */
    let listed: Set<string> | null = null
    const isStuck = stored?.held !== undefined || stored?.isRefused === true
    const pages = deltaPages(this.#feed.client, { folderId, link: stored?.link, isStuck })
    for await (const { entries, link, isLast, startsOver } of pages) {
      if (startsOver) {
        isListing = true
        listed = new Set()
      }
      for (const entry of entries) {
        if (isRemoved(entry)) listed?.delete(entry.id)
        else listed?.add(entry.id)
      }
      const goesOn = isListing && !isLast
      const cursor = { link, isListing: goesOn, known: this.#known, isRefused: goesOn && stored?.isRefused }
      const ids = isListing && isLast ? [...(listed ?? (await idsIn(this.#feed.client, folderId)))] : null
      yield {
        scope: folderId,
        label: scope.label,
        ...(await this.#news.ofFeed(entries)),
        cursor: writtenCursor(cursor),
        wasFullResync: isListing,
        snapshot: ids ? [{ folderId, ids }] : undefined,
      }
      this.#reached.set(scope, cursor)
      if (isLast) this.#latest = { scope, cursor }
    }
  }

  /**
   * The feeds tell only of the watched folders, and may not tell of mail that was moved there. So this looks at all that
   * changed in the mailbox since the last pass. After a refusal the next pass looks at the same once more: only a folder that
   * was read tells of its conversations, and so to which of them mail elsewhere belongs.
   *
   * After weeks away that can be hundreds of mails, and a line that breaks must not send the next pass back to the first. So the
   * oldest change comes first, and each page notes how far it came. New mail goes before all: later it would pass for old.
   */
  async *elsewhere(): AsyncGenerator<SyncPage> {
    if (!this.#latest) return
    const recent = await this.#recentChanges()
    if (!recent) return
    const { changed, known } = recent
    const { scope, cursor } = this.#latest
    const { isMirrored = () => true } = this.#context
    const oldestFirst = changed.filter((message) => this.#news.isMissed(message)).reverse()
    const unknown = oldestFirst.filter(({ id }) => !isMirrored(id))
    const missed = [...unknown, ...oldestFirst.filter(({ id }) => isMirrored(id))]
    for (let start = 0; start === 0 || start < missed.length; start += PAGE_SIZE) {
      const page = missed.slice(start, start + PAGE_SIZE)
      const isLast = start + PAGE_SIZE >= missed.length
      const reached = isLast ? known : start >= unknown.length && knownUpTo(page.at(-1), changed)
      yield {
        scope: scope.scope,
        label: scope.label,
        ...(await this.#news.ofMessages(page.map(({ id }) => id))),
        cursor: reached && !this.#isNewlyRefused ? writtenCursor({ ...cursor, known: reached }) : undefined,
        wasFullResync: false,
      }
    }
  }

  /**
   * Outlook gives no page that has a damaged mail on it, and none after it. The folder's ids then tell what came and went, and
   * `elsewhere` what changed. Each pass tries the feed again, where it is stuck. While mail is still missing this throws the
   * feed's refusal.
   */
  async *withoutFeed(scope: SyncScope, refusal: Error): AsyncGenerator<SyncPage> {
    const stored = this.#placeIn(scope)
    // Most often a listing goes on with the next pass, much faster than one mail after the other.
    if (stored.isListing && !stored.isRefused) throw refusal
    const { scope: folderId, label } = scope
    const { client, reader } = this.#feed
    const { isMirrored = () => true } = this.#context
    const held = await sizeOf(client, folderId)
    const cursor = { link: stored.link, isListing: false, known: this.#known, held }
    const isAsBefore = stored.held === held && !(await this.#hasNewMail(folderId)) // as much may have left as has come
    const ids = isAsBefore ? null : await idsIn(client, folderId)
    const lacking = ids?.filter((id) => !isMirrored(id)) ?? []
    const missed = lacking.filter((id) => !reader.requests.givenUp.has(id))
    for (let start = 0; ids && (start === 0 || start < missed.length); start += PAGE_SIZE) {
      if (start >= MOST_ONE_BY_ONE) throw refusal
      const page = missed.slice(start, start + PAGE_SIZE)
      const isLast = start + PAGE_SIZE >= missed.length
      const news = await this.#news.ofMessages(page)
      yield {
        scope: folderId,
        label,
        ...news,
        // A pass that failed may have given them up without telling anybody.
        unread: isLast ? lacking.filter((id) => reader.requests.givenUp.has(id)) : news.unread,
        cursor: isLast ? writtenCursor(cursor) : undefined,
        wasFullResync: false,
        snapshot: isLast ? [{ folderId, ids }] : undefined,
      }
    }
    this.#reached.set(scope, cursor)
    this.#latest = { scope, cursor }
  }

  refused(scope: SyncScope, refusal: Error): SyncPage {
    const place = this.#placeIn(scope)
    this.#isNewlyRefused ||= !place.isRefused
    const cursor = writtenCursor({ ...place, isRefused: true })
    return { scope: scope.scope, label: scope.label, upserts: [], removed: [], cursor, wasFullResync: false, refusal }
  }

  async #hasNewMail(folderId: string): Promise<boolean> {
    const { isMirrored = () => true } = this.#context
    const { changed = [] } = (await this.#recentChanges()) ?? {}
    return changed.some(({ id, parentFolderId }) => parentFolderId === folderId && !isMirrored(id))
  }

  /** In the whole mailbox since the last pass. */
  #recentChanges(): Promise<RecentChanges | null> {
    this.#recent ??= this.#known ? changesSince(this.#feed.client, this.#known) : Promise.resolve(null)
    return this.#recent
  }

  #placeIn(scope: SyncScope): FolderCursor {
    return this.#reached.get(scope) ?? readCursor(scope.cursor) ?? { link: '', isListing: true }
  }
}

async function sizeOf(client: GraphClient, folderId: string): Promise<number> {
  const folder = await client.getOnce<GraphFolder>(`${folderPath(folderId)}?$select=totalItemCount`)
  return folder?.totalItemCount ?? Number.NaN // which is never the same
}

async function idsIn(client: GraphClient, folderId: string): Promise<string[]> {
  const messages = await wholeList<{ id: string }>(client, `${folderPath(folderId)}/messages?$top=1000&$select=id`)
  return messages.map(({ id }) => id)
}
