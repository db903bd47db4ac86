import { parseRetryAfter } from '@tolvane/core/provider-requests.ts'
import type { RemoteNotificationKind } from '@tolvane/core/repos/settings/remote-notifications.ts'
import { isRecord } from '@tolvane/core/repos/stored-json.ts'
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
 * request holds a secret, and so may the errors of `fetch` and the answers of the services.
 */
export class DeliveryError extends Error {
  override readonly name = 'DeliveryError'
  /** Trying again can't help: the user has to connect anew. */
  readonly permanent: boolean
  /** The service takes nothing for now, whatever the alert. */
  readonly isRateLimit: boolean
  /** What the service asked for. */
  readonly retryAfterMs: number | undefined

  constructor(
    message: string,
    { permanent = false, isRateLimit = false, retryAfterMs }: Partial<Omit<DeliveryError, keyof Error>> = {},
  ) {
    super(message)
    this.permanent = permanent
    this.isRateLimit = isRateLimit
    this.retryAfterMs = retryAfterMs
  }
}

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
  return post(network, 'telegram', `https://api.telegram.org/bot${token}/${method}`, body, async (response) => {
    const reply: unknown = await response.json().catch(() => {
      throw new DeliveryError('Telegram returned an unreadable response. Try again.')
    })
    if (isRecord(reply) && reply.ok === true) return reply.result
    throw new DeliveryError('Telegram rejected the request. Reconnect the bot.', { permanent: true })
  })
}

export function deliveryFailure(error: unknown): DeliveryError {
  if (error instanceof DeliveryError) return error
  return new DeliveryError('The notification could not be delivered. TolvaneMail will retry.')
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

/** The limit of time holds until the answer has been read. */
async function post<Answer>(
  { fetch, clock }: Network,
  kind: RemoteNotificationKind,
  url: string,
  body: object,
  read: (response: Response) => Promise<Answer>,
): Promise<Answer> {
  const limit = new AbortController()
  const cancelLimit = clock.after(REQUEST_TIMEOUT_MS, () => limit.abort())
  try {
    const response = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
      redirect: 'manual', // to follow one can turn the message into a question, whose answer looks like success
      signal: limit.signal,
    })
    if (!response.ok) throw responseFailure(response, kind, clock.now())
    return await read(response)
  } catch (error) {
    if (limit.signal.aborted) throw new DeliveryError('The notification service timed out. TolvaneMail will retry.')
    if (error instanceof DeliveryError) throw error
    throw new DeliveryError('The notification service could not be reached. TolvaneMail will retry.')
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
    const sentence = `${service} is rate limiting alerts. TolvaneMail will retry.`
    return new DeliveryError(sentence, { isRateLimit: true, retryAfterMs })
  }
  if (status >= 500) return new DeliveryError(`${service} is temporarily unavailable. TolvaneMail will retry.`)
  const sentence = [401, 403, 404, 410].includes(status)
    ? `${service} no longer accepts this connection. Reconnect it in Connections.`
    : `${service} rejected the alert. Check the connection and reconnect it.`
  return new DeliveryError(sentence, { permanent: true })
}
