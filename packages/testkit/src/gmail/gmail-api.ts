import { Refusal, UnknownRequest } from '../loopback-service.ts'
import type { GmailCall } from './contract.ts'
import { type Change, type FakeMailbox, type GmailRecord, newestFirst } from './fake-mailbox.ts'
import { parseMime } from './mime.ts'
import { searchFor } from './search.ts'
import { partContent, shownMessage } from './shown-message.ts'

const MAX_MESSAGES_OF_ONE_CHANGE = 1000
const MAX_LISTED = 500
/** What Gmail itself puts on a message can't be put on or taken off it. */
const LASTING_LABELS = ['SENT', 'DRAFT', 'CHAT']
/** Its own names, which nobody can give a label. */
const RESERVED_NAMES = /^(inbox|sent|drafts?|spam|trash|starred|important|unread|chats?|all mail|scheduled|snoozed)$/i

/** The part of the Gmail API that a mail program needs, for one user. */
export class GmailApi {
  readonly #mailbox: FakeMailbox
  readonly #now: () => number
  #longHistories = 0

  constructor(mailbox: FakeMailbox, now: () => number) {
    this.#mailbox = mailbox
    this.#now = now
  }

  answer(call: GmailCall): object | undefined {
    const { operation, ids, query, body } = call
    if (this.#mailbox.isMissing) throw new Refusal(400, 'failedPrecondition', 'Mail service not enabled')
    switch (operation) {
      case 'getProfile':
        return this.#profile()
      case 'labels.list':
        return { labels: [...this.#mailbox.labels.values()] }
      case 'labels.create':
        return this.#addLabel(String(body.name))
      case 'threads.get':
        return this.#thread(ids.id ?? '', query)
      case 'messages.list':
        return this.#messageList(query)
      case 'messages.get':
        return this.#shown(this.#mustFind(ids.id), query)
      case 'messages.attachments.get':
        return partContent(this.#mustFind(ids.messageId), ids.id ?? '', this.#now())
      case 'messages.modify':
        return this.#change([this.#mustFind(ids.id).id], body) ?? this.#shown(this.#mustFind(ids.id), query)
      case 'messages.batchModify':
        return this.#change(body.ids as string[], body)
      case 'history.list':
        return this.#history(query)
      case 'settings.sendAs.list':
        return { sendAs: this.#mailbox.identities }
      case 'drafts.create':
      case 'drafts.update':
        return this.#writeDraft(call)
      case 'drafts.get':
        return this.#draft(ids.id ?? '')
      case 'drafts.send':
        return this.#sentMessage(String(body.id))
    }
    throw new UnknownRequest(501, 'notImplemented', `The fake service has not learned ${operation} yet.`)
  }

  #profile(): object {
    const { address, messages, historyId } = this.#mailbox
    return { emailAddress: address, messagesTotal: messages.size, historyId: String(historyId) }
  }

  #addLabel(name: string): object {
    const exists = [...this.#mailbox.labels.values()].some((label) => label.name.toLowerCase() === name.toLowerCase())
    if (RESERVED_NAMES.test(name)) throw invalid('Invalid label name')
    if (exists) throw new Refusal(409, 'aborted', 'Label name exists or conflicts')
    return this.#mailbox.addFolder(name)
  }

  /** The newest first. Spam and Trash only when they are asked for. */
  #found(query: URLSearchParams): GmailRecord[] {
    const labels = query.getAll('labelIds')
    const isWanted = searchFor(query.get('q') ?? '')
    const byLabel = this.#mailbox.listsTrashByLabel ? labels : []
    const hidden =
      query.get('includeSpamTrash') === 'true' ? [] : ['SPAM', 'TRASH'].filter((id) => !byLabel.includes(id))
    const found = [...this.#mailbox.messages.values()].filter(
      (message) =>
        labels.every((label) => message.labelIds.has(label)) &&
        !hidden.some((label) => message.labelIds.has(label)) &&
        isWanted(message),
    )
    return newestFirst(found)
  }

  #messageList(query: URLSearchParams): object {
    return page(
      query,
      'messages',
      this.#found(query).map(({ id, threadId }) => ({ id, threadId })),
    )
  }

  #thread(id: string, query: URLSearchParams): object {
    const messages = this.#mailbox.listedByConversation.filter((message) => message.threadId === id)
    if (messages.length === 0) throw notFound()
    const inOrder = newestFirst(messages).reverse()
    return { id, messages: inOrder.map((message) => this.#shown(message, query)) }
  }

  #shown(message: GmailRecord, query: URLSearchParams): object {
    return shownMessage(message, query.get('format') ?? 'full', this.#now())
  }

  /** Ids that nobody knows are skipped without a word. */
  #change(ids: readonly string[], { addLabelIds = [], removeLabelIds = [] }: GmailCall['body']): undefined {
    const change = { add: addLabelIds as string[], remove: removeLabelIds as string[] }
    if (ids.length === 0) throw invalid('No message ids specified')
    if (ids.length > MAX_MESSAGES_OF_ONE_CHANGE) throw invalid('Too many message ids specified')
    const wrong = [...change.add, ...change.remove].find(
      (id) => !this.#mailbox.labels.has(id) || LASTING_LABELS.includes(id),
    )
    if (wrong !== undefined) throw invalid(`Invalid label: ${wrong}`)
    const known = ids.flatMap((id) => this.#mailbox.messages.get(id) ?? [])
    if (known.some(({ labelIds }) => labelIds.has('DRAFT'))) throw invalid('Labels cannot be applied to drafts')
    for (const { id } of known) this.#mailbox.label(id, change)
  }

  #writeDraft({ ids, body, upload }: GmailCall): object {
    const message = (body.message ?? {}) as { raw?: string; threadId?: string }
    const source = upload ?? Buffer.from(message.raw ?? '', 'base64url')
    if (source.length === 0) throw invalid('The draft has no mail')
    const { id = null } = ids
    if (id !== null && !this.#mailbox.outbox.draft(id)) throw notFound()
    return this.#draft(this.#mailbox.outbox.write(id, parseMime(source), message.threadId))
  }

  #draft(id: string): object {
    const draft = this.#mailbox.outbox.draft(id)
    if (!draft) throw notFound()
    return { id, message: { id: draft.id, threadId: draft.threadId, labelIds: [...draft.labelIds] } }
  }

  #sentMessage(draftId: string): object {
    const { id, threadId, labelIds } = this.#mailbox.outbox.send(draftId)
    return { id, threadId, labelIds: [...labelIds] }
  }

  /** Every second long history begins with a page without any entry, as the real one does now and then. */
  #history(query: URLSearchParams): object {
    const changes = this.#mailbox.changesSince(Number(query.get('startHistoryId')))
    if (!changes) throw notFound()
    const historyId = String(this.#mailbox.historyId)
    const shown = page(query, 'history', changes.map(shownChange))
    const isLong = shown.nextPageToken !== undefined && !query.has('pageToken')
    return isLong && this.#longHistories++ % 2 === 1 ? { historyId, nextPageToken: '0' } : { ...shown, historyId }
  }

  #mustFind(id: string | undefined): GmailRecord {
    const message = this.#mailbox.messages.get(id ?? '')
    if (!message) throw notFound()
    return message
  }
}

const notFound = () => new Refusal(404, 'notFound', 'Requested entity was not found.')
const invalid = (message: string) => new Refusal(400, 'invalidArgument', message)

/** One page of a list under its name, which is missing when nothing is in it. */
function page(query: URLSearchParams, name: string, items: readonly object[]): { nextPageToken?: string } {
  const size = Math.min(Number(query.get('maxResults') ?? 100), MAX_LISTED)
  const start = Number(query.get('pageToken') ?? 0)
  const shown = items.slice(start, start + size)
  const hasMore = start + size < items.length
  return { ...(shown.length > 0 && { [name]: shown }), ...(hasMore && { nextPageToken: String(start + size) }) }
}

function shownChange({ id, kind, message: { id: messageId, threadId, labelIds }, labelIds: changed }: Change): object {
  const message = { id: messageId, threadId, labelIds: [...labelIds] }
  return {
    id: String(id),
    messages: [{ id: messageId, threadId }],
    [kind]: [{ message, ...(changed && { labelIds: changed }) }],
  }
}
