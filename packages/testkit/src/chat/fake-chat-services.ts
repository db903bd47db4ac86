import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import { LoopbackService, Refusal, type SeenRequest, type ServiceAnswer, UnknownRequest } from '../loopback-service.ts'
import { FakeTelegram } from './fake-telegram.ts'

/** A message as people see it in their chat. */
export interface ShownMessage {
  readonly service: 'telegram' | 'discord' | 'slack'
  readonly text: string
  /** Who was called by it, such as "channel". */
  readonly calls: readonly string[]
  /** The addresses of links that show something else. */
  readonly hiddenAddresses: readonly string[]
}

/**
 * Telegram's bots and the incoming webhooks of Discord and Slack, on this machine. The application reaches them under
 * their real addresses.
 *
 *     const chat = await FakeChatServices.start()
 *     const { tolvane } = openApp({ fetch: chat.fetch })
 *     await tolvane.connectRemoteWebhook('slack', chat.slackWebhook)
 *     chat.messages
 */
export class FakeChatServices extends LoopbackService {
  readonly discordWebhook = 'https://discord.com/api/webhooks/98765432101234/fake-Discord_webhook.secret'
  readonly slackWebhook = 'https://hooks.slack.com/services/T0FAKE/B0FAKE/fakeSlackWebhookSecret'
  readonly telegram = new FakeTelegram()
  /** All that arrived, the oldest first. */
  readonly messages: ShownMessage[] = []
  /** How long a chat has to rest after each message. Whoever writes earlier is refused. */
  restMs = 0
  #restsUntil = 0
  readonly #clock: Clock

  private constructor(clock: Clock) {
    super('')
    this.#clock = clock
  }

  /** Give it the application's clock where time matters. */
  static async start(clock: Clock = systemClock): Promise<FakeChatServices> {
    const services = new FakeChatServices(clock)
    await services.listen()
    return services
  }

  protected answer(request: SeenRequest, url: URL, body: Buffer): ServiceAnswer {
    if (request.method === 'HEAD' && url.pathname === '/') return { status: 302 } // to the service's own pages
    if (request.method !== 'POST') throw new UnknownRequest(405, 'Method Not Allowed', 'Only POST is used here.')
    const asked = JSON.parse(body.toString()) as Record<string, unknown>
    const text = asked.text ?? asked.content
    if (typeof text === 'string' && !text.isWellFormed()) throw new Refusal(400, 'Bad Request', 'That is not UTF-8.')
    const restMs = this.#restsUntil - this.now().getTime()
    if (text !== undefined && restMs > 0) {
      const headers = { 'Retry-After': String(Math.ceil(restMs / 1000)) }
      return { status: 429, headers, body: this.refusalBody(new Refusal(429, 'rate_limited', 'Too Many Requests')) }
    }
    const address = `https://${request.host}${request.path}`
    if (request.host === 'api.telegram.org') {
      return this.telegram.answer(url.pathname, asked, (sent) =>
        this.#deliver({ service: 'telegram', text: sent, calls: [], hiddenAddresses: [] }),
      )
    }
    if (request.host === 'discord.com') return this.#discord(address, asked)
    if (request.host === 'hooks.slack.com') return this.#slack(address, asked)
    throw new UnknownRequest(502, 'Bad Gateway', `Nobody is at ${request.host}.`)
  }

  /** Every service finds its own word in it. */
  protected refusalBody({ status, code, message }: Refusal): unknown {
    return { ok: false, error_code: status, description: message, message, code }
  }

  protected override now(): Date {
    return this.#clock.now()
  }

  #discord(address: string, asked: Readonly<Record<string, unknown>>): ServiceAnswer {
    if (address !== this.discordWebhook) throw new Refusal(404, '10015', 'Unknown Webhook')
    const { content, allowed_mentions: mentions } = asked
    if (typeof content !== 'string' || content === '') throw new Refusal(400, '50006', 'Cannot send an empty message')
    if (content.length > 2000) throw new Refusal(400, '50035', 'Must be 2000 or fewer in length.')
    const mayCall = !mentions || (mentions as { parse?: string[] }).parse?.includes('everyone')
    const links = [...content.matchAll(/\[([^\]]*)\]\(([^)]*)\)/g)]
    this.#deliver({
      service: 'discord',
      text: links.reduce((text, [link, label = '']) => text.replace(link, label), content),
      calls: mayCall ? [...content.matchAll(/@(everyone|here)/g)].map(([, who = '']) => who) : [],
      hiddenAddresses: links.map(([, , hidden = '']) => hidden),
    })
    return { status: 204 }
  }

  #slack(address: string, asked: Readonly<Record<string, unknown>>): ServiceAnswer {
    if (address !== this.slackWebhook) throw new Refusal(404, 'no_service', 'no_service')
    const { text } = asked
    if (typeof text !== 'string' || text === '') throw new Refusal(400, 'no_text', 'no_text')
    const commands = [...text.matchAll(/<([^>]*)>/g)].map(([, command = '']) => command)
    const shown = text.replace(/<([^>]*)>/g, (_, command: string) => command.split('|').at(-1) ?? '')
    this.#deliver({
      service: 'slack',
      text: shown.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&amp;', '&'),
      calls: commands.filter((command) => /^[!@]/.test(command)).map((command) => command.slice(1)),
      hiddenAddresses: commands
        .filter((command) => command.includes('|'))
        .map((command) => command.split('|')[0] ?? ''),
    })
    return { status: 200, headers: { 'Content-Type': 'text/plain' }, body: 'ok' }
  }

  #deliver(message: ShownMessage): void {
    this.#restsUntil = this.now().getTime() + this.restMs
    this.messages.push(message)
  }
}
