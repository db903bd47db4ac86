import { parseRetryAfter } from '@tolvane/core/provider-requests.ts'
import type { RemoteNotificationKind } from '@tolvane/core/repos/settings/remote-notifications.ts'
import { isRecord } from '@tolvane/core/stored-json.ts'
import { textStart } from '@tolvane/core/text/text-start.ts'
import type { Outside } from '../../outside.ts'
import { type RemoteCredential, SERVICE_NAMES } from './credential.ts'

/** What requests to the services need. */
export type Network = Pick<Outside, 'fetch' | 'clock'>

export interface Payload {
  readonly title: string
  readonly body: string
}

/**
 * Why a service didn't take something, as a sentence for the user. It is one of a few fixed ones: the address of each
 * request holds a secret, and so may the errors of `fetch` and the answers of the services. It is read when nothing is tried
 * again by itself any more, so it promises no such thing.
 */
export class DeliveryError extends Error {
  override readonly name = 'DeliveryError'
  /** Trying again can't help: the user has to connect anew. */
  readonly permanent: boolean
  /** The service takes nothing for now, whatever the alert. */
  readonly isRateLimit: boolean
  /** The service has said nothing. It may have read the alert all the same. */
  readonly isUnanswered: boolean
  /** What the service asked for. */
  readonly retryAfterMs: number | undefined

  constructor(
    message: string,
    {
      permanent = false,
      isRateLimit = false,
      isUnanswered = false,
      retryAfterMs,
    }: Partial<Omit<DeliveryError, keyof Error>> = {},
  ) {
    super(message)
    this.permanent = permanent
    this.isRateLimit = isRateLimit
    this.isUnanswered = isUnanswered
    this.retryAfterMs = retryAfterMs
  }
}

const TELEGRAM = 'https://api.telegram.org'
const REQUEST_TIMEOUT_MS = 10_000
const LONGEST_WAIT_MS = 30 * 60_000

/** Sends a message to the channel. It fails with a `DeliveryError`. */
export async function sendPayload(
  network: Network,
  channel: RemoteCredential,
  { title, body }: Payload,
): Promise<void> {
  const text = `${title}\n\n${body}`
  if (channel.kind === 'telegram') {
    const message = { chat_id: channel.chatId, text: clipText(text, 3800), disable_web_page_preview: true }
    await telegramCall(network, channel.token, 'sendMessage', message)
  } else {
    const message = channel.kind === 'discord' ? discordMessage(text) : slackMessage(text)
    await post(network, channel.kind, channel.webhookUrl, message, async () => {})
  }
}

/** Gives the result of the bot's method. */
export function telegramCall(network: Network, token: string, method: string, body: object = {}): Promise<unknown> {
  return post(network, 'telegram', `${TELEGRAM}/bot${token}/${method}`, body, async (response) => {
    const reply: unknown = await response.json().catch(() => {
      throw new DeliveryError('Telegram returned an unreadable response. Try again.')
    })
    if (isRecord(reply) && reply.ok === true) return reply.result
    throw new DeliveryError('Telegram rejected the request. Reconnect the bot.', { permanent: true })
  })
}

/**
 * What keeps every alert from the channel, as a sentence for the user, or null when it was this alert alone that failed. A
 * machine can be connected to a router that leads nowhere, so a service that gave no answer is asked whether it is there.
 */
export async function commonObstacle(
  network: Network,
  channel: RemoteCredential,
  { isRateLimit, isUnanswered }: DeliveryError,
): Promise<string | null> {
  if (isRateLimit) return `${SERVICE_NAMES[channel.kind]} is rate limiting alerts. TolvaneMail will retry.`
  if (!isUnanswered) return null
  const { origin } = new URL(channel.kind === 'telegram' ? TELEGRAM : channel.webhookUrl)
  const isThere = await request(network, origin, { method: 'HEAD' }, async () => true).catch(() => false)
  return isThere ? null : 'The notification service could not be reached. TolvaneMail will retry.'
}

export function deliveryFailure(error: unknown): DeliveryError {
  if (error instanceof DeliveryError) return error
  return new DeliveryError('The notification could not be delivered. Try again.')
}

/** Subjects are other people's words: they may call nobody, and no link may hide where it leads. */
function discordMessage(text: string) {
  return { content: clipText(text.replaceAll('](', '] ('), 1900), allowed_mentions: { parse: [] } }
}

/** Between "<" and ">" Slack reads links and calls to everybody. These three characters are all that it wants escaped. */
function slackMessage(text: string) {
  const clipped = clipText(text, 35_000)
  return { text: clipped.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;') }
}

function clipText(text: string, limit: number): string {
  return text.length > limit ? `${textStart(text, limit - 17)}\n[…truncated]` : text
}

function post<Answer>(
  network: Network,
  kind: RemoteNotificationKind,
  url: string,
  body: object,
  read: (response: Response) => Promise<Answer>,
): Promise<Answer> {
  const headers = { 'content-type': 'application/json' }
  return request(network, url, { method: 'POST', headers, body: JSON.stringify(body) }, (response) => {
    if (!response.ok) throw responseFailure(response, kind, network.clock.now())
    return read(response)
  })
}

/** The limit of time holds until the answer has been read. */
async function request<Answer>(
  { fetch, clock }: Network,
  url: string,
  init: RequestInit,
  read: (response: Response) => Promise<Answer>,
): Promise<Answer> {
  const limit = new AbortController()
  const cancelLimit = clock.after(REQUEST_TIMEOUT_MS, () => limit.abort())
  let isUnanswered = true
  try {
    // To follow a redirect can turn the message into a question, whose answer looks like success.
    const response = await fetch(url, { ...init, redirect: 'manual', signal: limit.signal })
    isUnanswered = false
    return await read(response)
  } catch (error) {
    if (error instanceof DeliveryError && !limit.signal.aborted) throw error
    const what = limit.signal.aborted ? 'timed out' : 'could not be reached'
    throw new DeliveryError(`The notification service ${what}. Try again.`, { isUnanswered })
  } finally {
    cancelLimit()
    limit.abort() // of most answers nobody reads the text
  }
}

function responseFailure({ status, headers }: Response, kind: RemoteNotificationKind, now: Date): DeliveryError {
  const service = SERVICE_NAMES[kind]
  if (status === 429) {
    const askedMs = parseRetryAfter(headers.get('retry-after'), now.getTime())
    const retryAfterMs = askedMs === undefined ? undefined : Math.min(askedMs, LONGEST_WAIT_MS)
    const sentence = `${service} is rate limiting alerts. Try again later.`
    return new DeliveryError(sentence, { isRateLimit: true, retryAfterMs })
  }
  if (status >= 500) return new DeliveryError(`${service} is temporarily unavailable. Try again later.`)
  const sentence = [401, 403, 404, 410].includes(status)
    ? `${service} no longer accepts this connection. Reconnect it in Connections.`
    : `${service} rejected the alert. Check the connection and reconnect it.`
  return new DeliveryError(sentence, { permanent: true })
}
