import { Refusal, type ServiceAnswer, UnknownRequest } from '../loopback-service.ts'

/** A chat as Telegram tells of it. */
export interface TelegramChat {
  readonly id: number
  readonly type: 'private' | 'group' | 'channel'
  readonly first_name?: string
  readonly username?: string
}

interface Update {
  readonly update_id: number
  readonly message: { readonly chat: TelegramChat; readonly text: string }
}

/** The part of Telegram's Bot API that alerts use, with one bot. */
export class FakeTelegram {
  readonly token = '4711471147:AAH-fake_telegram_bot_token_of_tests'
  readonly botUsername = 'ana_alerts_bot'
  readonly user: TelegramChat = { id: 1001, type: 'private', first_name: 'Ana' }
  #updates: Update[] = []
  #lastUpdateId = 500
  /** A bot can't write to somebody who never wrote to it. */
  readonly #chats = new Set<string>()

  /** Somebody writes where the bot hears it. */
  say(chat: TelegramChat, text: string): void {
    this.#chats.add(String(chat.id))
    this.#updates.push({ update_id: ++this.#lastUpdateId, message: { chat, text } })
  }

  /** The user follows a link to the bot, and presses Start. */
  readonly openBrowser = async (link: string): Promise<void> => {
    const { host, pathname, searchParams } = new URL(link)
    if (`${host}${pathname}` !== `t.me/${this.botUsername}`) throw new Error('The link leads to no bot that there is.')
    this.say(this.user, `/start ${searchParams.get('start')}`)
  }

  /** `deliver` gets what the bot writes. */
  answer(path: string, asked: Readonly<Record<string, unknown>>, deliver: (text: string) => void): ServiceAnswer {
    const [, token, method] = /^\/bot([^/]+)\/(\w+)$/.exec(path) ?? []
    if (!token) throw new UnknownRequest(404, 'Not Found', 'Not Found')
    if (token !== this.token) throw new Refusal(401, 'Unauthorized', 'Unauthorized')
    return { status: 200, body: { ok: true, result: this.#call(method, asked, deliver) } }
  }

  #call(
    method: string | undefined,
    asked: Readonly<Record<string, unknown>>,
    deliver: (text: string) => void,
  ): unknown {
    if (method === 'getMe') return { id: 4711471147, is_bot: true, first_name: 'Alerts', username: this.botUsername }
    if (method === 'getUpdates') return this.#updatesFrom(Number(asked.offset ?? 0), Number(asked.limit ?? 100))
    if (method !== 'sendMessage') throw new UnknownRequest(404, 'Not Found', `Telegram has no method ${method}.`)
    const { chat_id: chatId, text } = asked
    if (!this.#chats.has(String(chatId))) throw new Refusal(400, 'Bad Request', 'Bad Request: chat not found')
    if (typeof text !== 'string' || text === '')
      throw new Refusal(400, 'Bad Request', 'Bad Request: message text is empty')
    if (text.length > 4096) throw new Refusal(400, 'Bad Request', 'Bad Request: message is too long')
    deliver(text)
    return { message_id: 1, chat: { id: chatId }, text }
  }

  /** To ask from an update on is to have read all before it. A negative offset counts from the end. */
  #updatesFrom(offset: number, limit: number): readonly Update[] {
    this.#updates = offset < 0 ? this.#updates.slice(offset) : this.#updates.filter(({ update_id: id }) => id >= offset)
    return this.#updates.slice(0, limit)
  }
}
