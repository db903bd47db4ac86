import { randomInt, randomUUID } from 'node:crypto'
import { isRecord } from '@tolvane/core/stored-json.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { type Network, telegramCall } from './chat-services.ts'
import { cleanLabel, type TelegramCredential } from './credential.ts'

/** A pairing that waits for the user's message to the bot. */
export interface TelegramPending {
  readonly token: string
  readonly botUsername: string
  /** Anybody can write to a bot. Only who knows these letters becomes the receiver of the alerts. */
  readonly code: string
  /** What Telegram has from before the pairing doesn't count. */
  readonly nextUpdateId: number
  readonly expiresAt: Date
}

const PAIRING_TTL_MS = 10 * 60_000
/** People may have to type them on a phone, so they are no word that it would correct, and none looks like another. */
const CODE_LETTERS = 'bcdfghjkmnpqrstvwxz'
const CODE_LENGTH = 8

/** Finds the private chat in which the user has spoken to their own bot. Of all that is written there, nothing else is read. */
export class TelegramPairing {
  readonly #network: Network
  readonly #openLink: Desktop['openLink']
  #pending: TelegramPending | null = null

  constructor(network: Network, openLink: Desktop['openLink']) {
    this.#network = network
    this.#openLink = openLink
  }

  get pending(): TelegramPending | null {
    if (this.#pending && this.#pending.expiresAt <= this.#network.clock.now()) this.#pending = null
    return this.#pending
  }

  /** Opens the chat with the bot, where the user only has to press Start. */
  async begin(givenToken: string): Promise<void> {
    const token = givenToken.trim()
    if (!/^\d{6,12}:[\w-]{25,}$/.test(token)) {
      throw new Error('That does not look like a Telegram bot token from BotFather.')
    }
    const bot = await telegramCall(this.#network, token, 'getMe')
    const botUsername = isRecord(bot) ? bot.username : undefined
    if (typeof botUsername !== 'string' || botUsername === '') {
      throw new Error('Telegram validated the bot but did not return its username.')
    }
    const latest = await telegramCall(this.#network, token, 'getUpdates', { offset: -1, limit: 1, timeout: 0 })
    const code = Array.from({ length: CODE_LENGTH }, () => CODE_LETTERS[randomInt(CODE_LETTERS.length)]).join('')
    const expiresAt = new Date(this.#network.clock.now().getTime() + PAIRING_TTL_MS)
    this.#pending = { token, botUsername, code, nextUpdateId: lastUpdateId(latest) + 1, expiresAt }
    await this.#openLink(`https://t.me/${encodeURIComponent(botUsername)}?start=${code}`)
  }

  /** The chat from which the letters came. The pairing stays open until the chat has been reached. */
  async pairedChat(): Promise<TelegramCredential> {
    const pending = this.pending
    if (!pending) throw new Error('Telegram pairing expired. Start it again with the bot token.')
    const { token, botUsername, code, nextUpdateId } = pending
    const asked = { offset: nextUpdateId, limit: 100, timeout: 0, allowed_updates: ['message'] }
    const chat = chatThatSent(code, await telegramCall(this.#network, token, 'getUpdates', asked))
    if (!chat) {
      throw new Error(`No new private /start message was found. Send /start ${code} to the bot, then try again.`)
    }
    return {
      version: 1,
      channelId: randomUUID(),
      kind: 'telegram',
      destinationLabel: chat.label,
      connectedAt: this.#network.clock.now().toISOString(),
      token,
      chatId: chat.id,
      botUsername,
    }
  }

  end(): void {
    this.#pending = null
  }
}

function lastUpdateId(updates: unknown): number {
  const ids = recordsIn(updates).map(({ update_id: id }) => (typeof id === 'number' ? id : -1))
  return Math.max(-1, ...ids)
}

function chatThatSent(code: string, updates: unknown): { id: string; label: string } | null {
  for (const { message } of recordsIn(updates)) {
    if (!isRecord(message) || !isRecord(message.chat) || message.chat.type !== 'private') continue
    const [command, letters, ...more] = String(message.text).trim().split(/\s+/)
    const isPairing = command === '/start' && letters?.toLowerCase() === code && more.length === 0
    const { id } = message.chat
    if (isPairing && (typeof id === 'number' || typeof id === 'string'))
      return { id: String(id), label: labelOf(message.chat) }
  }
  return null
}

function labelOf({ first_name: name, username }: Readonly<Record<string, unknown>>): string {
  if (typeof name === 'string' && name.trim() !== '') return cleanLabel(name)
  return cleanLabel(typeof username === 'string' && username !== '' ? `@${username}` : 'Private Telegram chat')
}

function recordsIn(list: unknown): Record<string, unknown>[] {
  return Array.isArray(list) ? list.filter(isRecord) : []
}
