import type { Clock } from '@tolvane/core/clock.ts'
import { DeltaFeed } from './delta-feed.ts'
import { DraftDesk } from './draft-desk.ts'
import type { FakeMailbox, GraphAttachment, GraphFolder } from './fake-mailbox.ts'
import { type GraphAnswer, type GraphCall, notBuilt, notFound, page, Refusal, selected } from './graph-answers.ts'
import { queried } from './message-query.ts'
import type { GraphRecord } from './message-record.ts'

/** The part of Microsoft Graph that mail needs, for one user. Each call is one that the contract knows. */
export class GraphApi {
  readonly feed: DeltaFeed
  readonly drafts: DraftDesk
  readonly #mailbox: FakeMailbox

  constructor(mailbox: FakeMailbox, clock: Clock) {
    this.#mailbox = mailbox
    this.feed = new DeltaFeed(mailbox)
    this.drafts = new DraftDesk(mailbox, clock)
  }

  answer(call: GraphCall): GraphAnswer {
    this.#mailbox.fileSentMail()
    const unusual = ['$expand', '$count', 'changeType', 'includeHiddenFolders']
    if (unusual.some((option) => call.url.searchParams.has(option))) throw notBuilt(call)
    const [, list, id, part, partId] = call.segments
    if (list === 'mailFolders') return this.#folders(call, id, part)
    if (list === 'messages' && id === undefined) return this.#messageList(call)
    if (list === 'messages' && id !== undefined) return this.#message(call, this.#findMessage(call, id), part, partId)
    throw notBuilt(call)
  }

  #folders(call: GraphCall, id: string | undefined, part: string | undefined): GraphAnswer {
    if (id === undefined) {
      return call.method === 'GET' ? this.#folderList(call, 'msgfolderroot') : this.#addFolder(call)
    }
    if (call.method !== 'GET') throw notBuilt(call)
    const isRoot =
      [id, id.toLowerCase()].includes('msgfolderroot') || id === this.#mailbox.wellKnown.get('msgfolderroot')
    if (isRoot && part === undefined) return this.#root(call)
    const folder = this.#mailbox.folder(id)
    if (!folder) {
      const code = call.segments[4] === 'delta' ? 'ErrorSyncFolderNotFound' : 'ErrorFolderNotFound'
      throw notFound(this.#mailbox.habits.namesMissingFolders ? code : undefined)
    }
    if (part === undefined) return { status: 200, body: selected(call, this.#shownFolder(folder)) }
    if (part === 'childFolders') return this.#folderList(call, folder.id)
    return call.segments[4] === 'delta'
      ? this.feed.answer(call, folder.id, (message) => this.#shown(call, message))
      : this.#messageList(call, folder)
  }

  /** Holds all that the user sees, and is no folder to them. */
  #root(call: GraphCall): GraphAnswer {
    const root = { id: this.#mailbox.wellKnown.get('msgfolderroot') ?? '', displayName: 'Top of Information Store' }
    return { status: 200, body: selected(call, this.#shownFolder({ ...root, parentFolderId: 'mailbox' })) }
  }

  #folderList(call: GraphCall, parent: string): GraphAnswer {
    if (['$filter', '$orderby'].some((option) => call.url.searchParams.has(option))) throw notBuilt(call)
    return page(call, this.#childrenOf(parent), (folder) => this.#shownFolder(folder))
  }

  #childrenOf(parent: string): GraphFolder[] {
    const parentId = this.#mailbox.wellKnown.get(parent) ?? parent
    return [...this.#mailbox.folders.values()].filter((folder) => folder.parentFolderId === parentId)
  }

  #shownFolder(folder: GraphFolder): object {
    const messages = [...this.#mailbox.messages.values()].filter((message) => message.parentFolderId === folder.id)
    return {
      ...folder,
      isHidden: false,
      childFolderCount: this.#childrenOf(folder.id).length,
      totalItemCount: messages.length,
      unreadItemCount: messages.filter((message) => !message.isRead).length,
    }
  }

  #addFolder({ body }: GraphCall): GraphAnswer {
    const displayName = String(body.displayName)
    const siblings = this.#childrenOf('msgfolderroot')
    if (siblings.some((folder) => folder.displayName.toLowerCase() === displayName.toLowerCase())) {
      throw new Refusal(409, 'ErrorFolderExists', 'A folder with the specified name already exists.')
    }
    return { status: 201, body: this.#shownFolder(this.#mailbox.addFolder(displayName)) }
  }

  #messageList(call: GraphCall, folder?: GraphFolder): GraphAnswer {
    if (call.method === 'POST') {
      if (folder) throw notBuilt(call)
      return { status: 201, body: selected(call, shownMessage(call, this.drafts.create(call.body))) }
    }
    const isByConversation = call.url.searchParams.get('$filter')?.startsWith('conversationId ') ?? false
    const all = isByConversation ? this.#mailbox.listedByConversation : [...this.#mailbox.messages.values()]
    const held = folder ? all.filter((message) => message.parentFolderId === folder.id) : all
    return page(call, queried(held, call.url.searchParams), (message) => this.#shown(call, message))
  }

  #shown(call: GraphCall, message: GraphRecord): object {
    const status = this.#mailbox.damaged.get(message.id)
    const isAskedForText = !call.select || call.select.has('bodyPreview')
    if (status === undefined || !isAskedForText) return shownMessage(call, message)
    throw new Refusal(status, 'ErrorInternalServerError', 'An internal server error occurred. The operation failed.')
  }

  #findMessage(call: GraphCall, id: string): GraphRecord {
    const message = call.method === 'GET' ? this.#mailbox.byId(id) : this.#mailbox.messages.get(id)
    if (message) return message
    const moving = [...this.#mailbox.messages.values()].find((each) => movingId(each) === id)
    if (!moving || isImmutable(call)) throw notFound()
    return moving
  }

  #message(call: GraphCall, message: GraphRecord, part?: string, partId?: string): GraphAnswer {
    if (part === 'attachments') return this.#attachments(call, message, partId)
    const shown = (status: number, record: GraphRecord): GraphAnswer => ({
      status,
      body: selected(call, this.#shown(call, record)),
    })
    switch (`${call.method} ${part ?? ''}`) {
      case 'GET ':
        return shown(200, message)
      case 'DELETE ':
        this.#mailbox.refile(message.id, 'deleteditems')
        return { status: 204 }
      case 'PATCH ':
        return shown(200, this.drafts.change(message, call.body))
      case 'POST move':
        return shown(201, this.#moved(message, String(call.body.DestinationId)))
      case 'POST createReply':
      case 'POST createReplyAll':
      case 'POST createForward':
        if (Object.keys(call.body).length > 0) throw notBuilt(call)
        return shown(201, this.drafts.answerTo(message, part ?? ''))
      case 'POST send':
        this.drafts.send(message)
        return { status: 202 }
    }
    throw notBuilt(call)
  }

  /** Here the id stays, whatever the other program does. */
  #moved(message: GraphRecord, destination: string): GraphRecord {
    const folder = this.#mailbox.folder(destination)
    if (!folder) throw notFound()
    this.#mailbox.refile(message.id, folder.id)
    return message
  }

  #attachments(call: GraphCall, message: GraphRecord, id: string | undefined): GraphAnswer {
    const attachments = this.#mailbox.attachments(message.id)
    if (id === 'createUploadSession') return this.drafts.openSession(message, call.body)
    if (call.method === 'POST') return this.drafts.attach(message, call.body)
    if (id === undefined) return page(call, attachments, shownAttachment)
    const attachment = attachments.find((each) => each.id === id)
    if (!attachment) throw notFound()
    if (call.method === 'DELETE') {
      this.#mailbox.detach(message.id, id)
      return { status: 204 }
    }
    if (call.segments[5] !== '$value') return { status: 200, body: selected(call, shownAttachment(attachment)) }
    if (attachment.content) {
      const headers = { 'Content-Type': attachment.contentType ?? 'application/octet-stream' }
      return { status: 200, body: attachment.content, headers }
    }
    throw new Refusal(405, 'ErrorInvalidOperation', 'The raw content of a reference attachment is not available.')
  }
}

const isImmutable = (call: GraphCall) => call.prefer.includes('IdType="ImmutableId"')

/** Without the wish for immutable ids, a message gets another id in every folder. */
const movingId = (message: GraphRecord) => `${message.id}in${message.parentFolderId}`

function shownMessage(call: GraphCall, message: GraphRecord): object {
  const shown = {
    '@odata.etag': `W/"${message.changeKey}"`,
    ...message,
    id: isImmutable(call) ? message.id : movingId(message),
  }
  if (call.select) return shown
  const { internetMessageHeaders: _, singleValueExtendedProperties: __, ...usual } = shown // these only on request
  return usual
}

function shownAttachment(attachment: GraphAttachment): object {
  const { id, name, contentType, size, isInline, contentId, content } = attachment
  const shared = { id, name, size, isInline }
  if (!content) return { '@odata.type': '#microsoft.graph.referenceAttachment', ...shared, ...NO_FILE, contentType }
  if (contentType === 'message/rfc822')
    return { '@odata.type': '#microsoft.graph.itemAttachment', ...shared, ...NO_FILE }
  const contentBytes = content.toString('base64')
  return { '@odata.type': '#microsoft.graph.fileAttachment', ...shared, contentType, contentId, contentBytes }
}

/** Fields that only a file has, or that an attached mail leaves out. */
const NO_FILE = { contentType: undefined, contentId: undefined, contentBytes: undefined }
