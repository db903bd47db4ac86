import { DeltaFeed } from './delta-feed.ts'
import { DraftDesk } from './draft-desk.ts'
import {
  type FakeMailbox,
  type GraphAttachment,
  type GraphFolder,
  type GraphRecord,
  newestFirst,
} from './fake-mailbox.ts'
import { type GraphAnswer, type GraphCall, notFound, page, Refusal, selected } from './graph-answers.ts'

/** The part of Microsoft Graph that mail needs, for one user. */
export class GraphApi {
  readonly feed: DeltaFeed
  readonly drafts: DraftDesk
  readonly #mailbox: FakeMailbox

  constructor(mailbox: FakeMailbox) {
    this.#mailbox = mailbox
    this.feed = new DeltaFeed(mailbox)
    this.drafts = new DraftDesk(mailbox)
  }

  answer(call: GraphCall): GraphAnswer {
    const [me, list, id, part, partId] = call.segments
    if (me === 'me' && list === 'mailFolders') return this.#folders(call, id, part)
    if (me === 'me' && list === 'messages' && id === undefined) return this.#messageList(call)
    if (me === 'me' && list === 'messages') return this.#message(call, this.#findMessage(call, id), part, partId)
    throw unknownPath(call)
  }

  #folders(call: GraphCall, id: string | undefined, part: string | undefined): GraphAnswer {
    const folder = id === undefined ? undefined : this.#mailbox.folder(id)
    if (id !== undefined && !folder) throw notFound()
    switch (`${call.method} ${part ?? ''}`) {
      case 'GET ':
        return folder
          ? { status: 200, body: selected(call.url.searchParams.get('$select'), this.#shownFolder(folder)) }
          : this.#folderList(call, undefined)
      case 'GET childFolders':
        return this.#folderList(call, folder?.id)
      case 'GET messages':
        return call.segments[4] === 'delta' && folder
          ? this.feed.answer(call, folder.id, (message) => shownMessage(call, message))
          : this.#messageList(call, folder)
      case 'POST ':
        return this.#addFolder(String(call.body.displayName))
    }
    throw unknownPath(call)
  }

  #folderList(call: GraphCall, parentFolderId: string | undefined): GraphAnswer {
    const folders = [...this.#mailbox.folders.values()].filter((folder) => folder.parentFolderId === parentFolderId)
    return page(call.url, folders, (folder) => this.#shownFolder(folder))
  }

  #shownFolder(folder: GraphFolder): object {
    const messages = [...this.#mailbox.messages.values()].filter((message) => message.parentFolderId === folder.id)
    const children = [...this.#mailbox.folders.values()].filter((child) => child.parentFolderId === folder.id)
    return {
      ...folder,
      childFolderCount: children.length,
      totalItemCount: messages.length,
      unreadItemCount: messages.filter((message) => !message.isRead).length,
    }
  }

  #addFolder(displayName: string): GraphAnswer {
    const siblings = [...this.#mailbox.folders.values()].filter((folder) => folder.parentFolderId === undefined)
    if (siblings.some((folder) => folder.displayName.toLowerCase() === displayName.toLowerCase())) {
      throw new Refusal(409, 'ErrorFolderExists', 'A folder with the specified name already exists.')
    }
    return { status: 201, body: this.#shownFolder(this.#mailbox.addFolder(displayName)) }
  }

  #messageList(call: GraphCall, folder?: GraphFolder): GraphAnswer {
    if (call.method === 'POST' && !folder) {
      return { status: 201, body: shownMessage(call, this.drafts.create(call.body)) }
    }
    if (call.method !== 'GET') throw unknownPath(call)
    const query = call.url.searchParams
    if (query.has('$search') && query.has('$orderby')) {
      throw new Refusal(400, 'SearchWithOrderBy', "The query parameter '$orderBy' is not supported with '$search'.")
    }
    const found = [...this.#mailbox.messages.values()]
      .filter((message) => !folder || message.parentFolderId === folder.id)
      .filter(filterOf(query.get('$filter')))
      .filter(searchOf(query.get('$search')))
    return page(call.url, newestFirst(found), (message) => shownMessage(call, message))
  }

  #findMessage(call: GraphCall, id: string): GraphRecord {
    const message = this.#mailbox.messages.get(id)
    if (message) return message
    const moving = [...this.#mailbox.messages.values()].find((each) => movingId(each) === id)
    if (!moving || isImmutable(call)) throw notFound()
    return moving
  }

  #message(call: GraphCall, message: GraphRecord, part?: string, partId?: string): GraphAnswer {
    if (part === 'attachments') return this.#attachments(call, message, partId)
    switch (`${call.method} ${part ?? ''}`) {
      case 'PATCH ':
        return { status: 200, body: shownMessage(call, this.drafts.change(message, call.body)) }
      case 'POST move': {
        const folder = this.#mailbox.folder(String(call.body.destinationId))
        if (!folder) throw notFound()
        this.#mailbox.move(message.id, folder.id)
        return { status: 201, body: shownMessage(call, message) }
      }
      case 'POST createReply':
      case 'POST createReplyAll':
      case 'POST createForward':
        return { status: 201, body: shownMessage(call, this.drafts.answerTo(message, part as string)) }
      case 'POST send':
        this.drafts.send(message)
        return { status: 202 }
    }
    throw unknownPath(call)
  }

  #attachments(call: GraphCall, message: GraphRecord, id: string | undefined): GraphAnswer {
    const attachments = this.#mailbox.attachments(message.id)
    if (call.method === 'POST') return this.drafts.attach(message, call.body, id === 'createUploadSession')
    if (id === undefined) return page(call.url, attachments, shownAttachment)
    const attachment = attachments.find((each) => each.id === id)
    if (!attachment) throw notFound()
    if (call.method === 'GET') {
      return { status: 200, body: selected(call.url.searchParams.get('$select'), shownAttachment(attachment)) }
    }
    this.#mailbox.detach(message.id, id)
    return { status: 204 }
  }
}

const isImmutable = (call: GraphCall) => call.prefer.includes('IdType="ImmutableId"')

/** Without the wish for immutable ids, a message gets another id in every folder. */
const movingId = (message: GraphRecord) => `${message.id}in${message.parentFolderId}`

function shownMessage(call: GraphCall, message: GraphRecord): object {
  return { '@odata.etag': 'W/"CQAAABYA"', ...message, id: isImmutable(call) ? message.id : movingId(message) }
}

function shownAttachment({ content, ...attachment }: GraphAttachment): object {
  return {
    '@odata.type': `#microsoft.graph.${content ? 'file' : 'item'}Attachment`,
    ...attachment,
    contentBytes: content?.toString('base64'),
  }
}

function filterOf(filter: string | null): (message: GraphRecord) => boolean {
  if (filter === null) return () => true
  const texts = [...filter.matchAll(/'((?:[^']|'')*)'/g)].map(([, text]) => text.replaceAll("''", "'"))
  if (/^conversationId eq '([^']|'')*'$/.test(filter)) return (message) => message.conversationId === texts[0]
  if (/^singleValueExtendedProperties\/Any\(ep: ep\/id eq '.*' and ep\/value eq '.*'\)$/.test(filter)) {
    const [id, value] = texts
    return (message) => message.singleValueExtendedProperties.some((each) => each.id === id && each.value === value)
  }
  throw new Refusal(400, 'ErrorInvalidUrlQueryFilter', 'The query filter contains one or more invalid nodes.')
}

function searchOf(search: string | null): (message: GraphRecord) => boolean {
  if (search === null) return () => true
  if (!/^".+"$/s.test(search)) throw new Refusal(400, 'BadRequest', 'Syntax error: character is not valid.')
  const words = search.slice(1, -1).replaceAll('""', '"').toLowerCase()
  return (message) =>
    [message.subject, message.body.content, message.from?.emailAddress.name, message.from?.emailAddress.address].some(
      (text) => text?.toLowerCase().includes(words),
    )
}

function unknownPath(call: GraphCall): Refusal {
  return new Refusal(400, 'BadRequest', `The fake service does not know ${call.method} ${call.url.pathname}.`)
}
