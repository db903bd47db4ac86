import type { MessageBus } from 'dbus-native'
import type { Notifications } from '../desktop.ts'
import { escapeMarkup } from './markup.ts'
import { onSignal, type SessionBus, watchService } from './session-bus.ts'

const NAME = 'org.freedesktop.Notifications'
const SERVICE = { destination: NAME, path: '/org/freedesktop/Notifications', interface: NAME }

type Notification = Parameters<Notifications['show']>[0]

/** Begins at once to find out whether the desktop shows notifications, so that the first one needn't wait. */
export class BusNotifications implements Notifications {
  readonly #appName: string
  readonly #clicks = new Map<number, () => void>()
  #bus: MessageBus | null = null
  #isSupported = false

  constructor(sessionBus: SessionBus, appName: string) {
    this.#appName = appName
    sessionBus()
      .then((bus) => bus && this.#join(bus))
      .catch(() => {}) // no service answered; one that comes later is heard of
  }

  isSupported(): boolean {
    return this.#isSupported
  }

  show({ title, body, onClick }: Notification): void {
    this.#notify(title, body).then(
      (id) => id !== undefined && onClick && this.#clicks.set(id, onClick),
      (error: Error) => console.warn('[notify] the desktop took no notification:', error.message),
    )
  }

  async #notify(title: string, body: string): Promise<number | undefined> {
    const texts = [transmittable(title), escapeMarkup(transmittable(body))] // only the body is read as markup
    const actions = ['default', 'Open'] // without a label some desktops show no way to click
    const hints = { 'desktop-entry': this.#appName.toLowerCase(), 'sound-name': 'message-new-email' }
    const values = [this.#appName, 0, '', ...texts, actions, hints, -1]
    return await this.#bus?.invoke({ ...SERVICE, member: 'Notify', signature: 'susssasa{sv}i', body: values })
  }

  async #join(bus: MessageBus): Promise<void> {
    this.#bus = bus
    await bus.watch(`type='signal',sender='${NAME}',interface='${NAME}'`)
    onSignal(bus, NAME, (member, [id]) => {
      if (member === 'ActionInvoked') this.#clicks.get(Number(id))?.()
      if (member === 'NotificationClosed') this.#clicks.delete(Number(id))
    })
    await watchService(bus, NAME, async (isThere) => {
      this.#clicks.clear() // a new service counts from 1 again
      this.#isSupported = isThere || (await canStart(bus))
    })
    // Also starts a service that the bus can start.
    await bus.invoke({ ...SERVICE, member: 'GetServerInformation' })
    this.#isSupported = true
  }
}

/** Services end when they are idle, and are started again by the next notification. */
async function canStart(bus: MessageBus): Promise<boolean> {
  return await bus.listActivatableNames().then(
    (names) => names.includes(NAME),
    () => false,
  )
}

/** Subjects are other people's words. The bus takes no zero character. */
function transmittable(text: string): string {
  return text.replaceAll('\0', '')
}
