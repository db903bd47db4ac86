import type { GmailPart } from '@tolvane/gmail/gmail-records.ts'
import { Refusal, type ServiceAnswer } from '../loopback-service.ts'
import { type Change, type FakeMailbox, type GmailRecord, newestFirst } from './fake-mailbox.ts'
import { answer, type GmailCall, invalid, notFound, page, selected } from './gmail-answers.ts'
import { allParts, headerOf, type MimePart, parseMime, wordsOf } from './mime.ts'
import { searchFor } from './search.ts'

const MAX_MESSAGES_OF_ONE_CHANGE = 1000

/** The part of the Gmail API that a mail program needs, for one user. */
export class GmailApi {
  readonly #mailbox: FakeMailbox

  constructor(mailbox: FakeMailbox) {
    this.#mailbox = mailbox
  }

  answer(call: GmailCall): ServiceAnswer {
    const [resource, id, part, partId] = call.segments
    switch (`${call.method} ${resource}`) {
      case 'GET profile':
        return this.#profile()
      case 'GET labels':
        return answer({ labels: [...this.#mailbox.labels.values()] })
      case 'POST labels':
        return this.#addLabel(String(call.body.name))
      case 'GET threads':
        return id === undefined ? this.#threadList(call.query) : this.#thread(id, call.query)
      case 'GET messages':
        if (id === undefined) return this.#messageList(call.query)
        return part === 'attachments' ? this.#attachment(id, partId ?? '', call.query) : this.#message(id, call.query)
      case 'POST messages':
        return this.#change(call, id, part)
      case 'GET history':
        return this.#history(call.query)
      case 'GET settings':
        if (id === 'sendAs') return this.#identities()
    }
    throw invalid(`The fake service does not know ${call.method} ${call.segments.join('/')}.`)
  }

  #profile(): ServiceAnswer {
    const { address, messages, historyId } = this.#mailbox
    return answer({ emailAddress: address, messagesTotal: messages.size, historyId: String(historyId) })
  }

  #addLabel(name: string): ServiceAnswer {
    const exists = [...this.#mailbox.labels.values()].some((label) => label.name.toLowerCase() === name.toLowerCase())
    if (exists) throw new Refusal(409, 'aborted', 'Label name exists or conflicts')
    return answer(this.#mailbox.addFolder(name))
  }

  /** The newest first. Spam and Trash only when they are asked for. */
  #found(query: URLSearchParams): GmailRecord[] {
    const labels = query.getAll('labelIds')
    const isWanted = searchFor(query.get('q') ?? '')
    const hidden = ['SPAM', 'TRASH'].filter((label) => !labels.includes(label))
    const found = [...this.#mailbox.messages.values()].filter(
      (message) =>
        labels.every((label) => message.labelIds.has(label)) &&
        !hidden.some((label) => message.labelIds.has(label)) &&
        isWanted(message),
    )
    return newestFirst(found)
  }

  #messageList(query: URLSearchParams): ServiceAnswer {
    const messages = this.#found(query).map(({ id, threadId }) => ({ id, threadId }))
    return page(query, 'messages', messages, { resultSizeEstimate: messages.length })
  }

  #threadList(query: URLSearchParams): ServiceAnswer {
    const ids = new Set(this.#found(query).map(({ threadId }) => threadId))
    return page(
      query,
      'threads',
      [...ids].map((id) => ({ id })),
      { resultSizeEstimate: ids.size },
    )
  }

  #thread(id: string, query: URLSearchParams): ServiceAnswer {
    const messages = [...this.#mailbox.messages.values()].filter((message) => message.threadId === id)
    if (messages.length === 0) throw notFound()
    return answer({
      id,
      messages: newestFirst(messages)
        .reverse()
        .map((message) => shownMessage(message, query)),
    })
  }

  #message(id: string, query: URLSearchParams): ServiceAnswer {
    return answer(selected(query.get('fields'), shownMessage(this.#mustFind(id), query)))
  }

  /** Ids that Gmail gave earlier stay good, though every reading of the message gives new ones. */
  #attachment(messageId: string, id: string, query: URLSearchParams): ServiceAnswer {
    const parts = allParts(this.#mustFind(messageId).mime)
    const content = parts.find(({ place }) => place === id.split('-', 1)[0])?.part.content
    if (!content) throw notFound()
    const data = content.length > 0 ? { data: content.toString('base64url') } : {}
    return answer(selected(query.get('fields'), { size: content.length, ...data }))
  }

  #change({ body }: GmailCall, id: string | undefined, part: string | undefined): ServiceAnswer {
    if (id === 'send') return this.#send(String(body.raw), body.threadId as string | undefined)
    const changes = { add: this.#labelIds(body.addLabelIds), remove: this.#labelIds(body.removeLabelIds) }
    if (id === 'batchModify') {
      const ids = body.ids as string[]
      if (ids.length === 0) throw invalid('No message ids specified')
      if (ids.length > MAX_MESSAGES_OF_ONE_CHANGE) throw invalid('Too many message ids specified')
      for (const known of ids.filter((each) => this.#mailbox.messages.has(each))) this.#mailbox.label(known, changes)
      return answer()
    }
    if (id === undefined || part !== 'modify') throw notFound()
    this.#mustFind(id)
    this.#mailbox.label(id, changes)
    const { threadId, labelIds } = this.#mustFind(id)
    return answer({ id, threadId, labelIds: [...labelIds] })
  }

  /** What Gmail itself puts on a message can't be put on or taken off it. */
  #labelIds(ids: unknown): string[] {
    const labelIds = (ids ?? []) as string[]
    const wrong = labelIds.find((id) => !this.#mailbox.labels.has(id) || ['SENT', 'DRAFT', 'CHAT'].includes(id))
    if (wrong !== undefined) throw invalid(`Invalid label: ${wrong}`)
    return labelIds
  }

  #send(raw: string, threadId: string | undefined): ServiceAnswer {
    if (!/^[\w-]+$/.test(raw)) throw invalid("Invalid value at 'message.raw' (TYPE_BYTES), Base64 decoding failed")
    const mail = parseMime(Buffer.from(raw, 'base64url'))
    const isAddressed = ['To', 'Cc', 'Bcc'].some((name) => headerOf(mail.headers, name) !== '')
    if (!isAddressed) throw invalid('Recipient address required')
    const isKnown = [...this.#mailbox.messages.values()].some((message) => message.threadId === threadId)
    if (threadId !== undefined && !isKnown) throw notFound()
    const sent = this.#mailbox.deliver(mail, threadId)
    return answer({ id: sent.id, threadId: sent.threadId, labelIds: [...sent.labelIds] })
  }

  #history(query: URLSearchParams): ServiceAnswer {
    const changes = this.#mailbox.changesSince(Number(query.get('startHistoryId')))
    if (!changes) throw notFound()
    return page(query, 'history', changes.map(shownChange), { historyId: String(this.#mailbox.historyId) })
  }

  #identities(): ServiceAnswer {
    const { address, name, signature } = this.#mailbox
    const alias = { sendAsEmail: `sales.${address}`, displayName: 'Sales', signature: 'The sales team' }
    return answer({ sendAs: [alias, { sendAsEmail: address, displayName: name, signature, isPrimary: true }] })
  }

  #mustFind(id: string): GmailRecord {
    const message = this.#mailbox.messages.get(id)
    if (!message) throw notFound()
    return message
  }
}

function shownChange({ id, kind, message: { id: messageId, threadId, labelIds }, labelIds: changed }: Change): object {
  const message = { id: messageId, threadId, labelIds: [...labelIds] }
  return {
    id: String(id),
    messages: [{ id: messageId, threadId }],
    [kind]: [{ message, ...(changed && { labelIds: changed }) }],
  }
}

function shownMessage({ id, threadId, labelIds, receivedAt, mime }: GmailRecord, query: URLSearchParams): object {
  const minimal = {
    id,
    threadId,
    labelIds: [...labelIds],
    snippet: escaped(wordsOf(mime).slice(0, 200)),
    internalDate: String(receivedAt),
  }
  return query.get('format') === 'minimal' ? minimal : { ...minimal, payload: shownPart(mime) }
}

/** Files are left out, and fetched by their ids. */
function shownPart(part: MimePart, place = ''): GmailPart {
  const { mimeType, filename, headers, content, parts } = part
  const isBody = filename === '' && mimeType.startsWith('text/')
  const body = isBody
    ? { size: content.length, data: content.toString('base64url') }
    : { size: content.length, ...(parts.length === 0 && { attachmentId: `${place}-${crypto.randomUUID()}` }) }
  const children = parts.map((child, index) => shownPart(child, place ? `${place}.${index}` : String(index)))
  return { mimeType, filename, headers, body, ...(children.length > 0 && { parts: children }) }
}

/** Gmail gives the snippet as HTML. */
function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll("'", '&#39;')
}
