import { existsSync } from 'node:fs'
import dbus, { type MessageBus } from 'dbus-native'

/** The desktop's message bus, or null when the machine has none that answers. Then the next call looks again. */
export type SessionBus = () => Promise<MessageBus | null>

export function sessionBus(): SessionBus {
  let connection: Promise<MessageBus | null> | null = null
  return () => {
    connection ??= connect().then((bus) => {
      if (!bus) connection = null
      return bus
    })
    return connection
  }
}

/** Tells when a service comes (true) or goes (false). Gives the way to stop. */
export async function watchService(bus: MessageBus, name: string, onChange: (isThere: boolean) => void) {
  const rule = `type='signal',sender='org.freedesktop.DBus',member='NameOwnerChanged',arg0='${name}'`
  const subscription = await bus.watch(rule)
  const stop = onSignal(bus, 'org.freedesktop.DBus', (member, [changed, , owner]) => {
    if (member === 'NameOwnerChanged' && changed === name) onChange(owner !== '')
  })
  // What changed while the bus was away was told to nobody.
  const lookAgain = () => bus.nameHasOwner(name).then(onChange, () => {})
  bus.on('reconnected', lookAgain)
  return async () => {
    stop()
    bus.off('reconnected', lookAgain)
    await subscription.remove()
  }
}

/** Hears those signals of one interface that the bus was asked for with `watch`. Gives the way to stop. */
export function onSignal(bus: MessageBus, from: string, listener: (member: string, values: unknown[]) => void) {
  const hear = (message: dbus.Message) => {
    if (message.type !== dbus.messageType.signal || message.interface !== from) return
    listener(message.member ?? '', message.body ?? [])
  }
  bus.connection.on('message', hear)
  return () => {
    bus.connection.off('message', hear)
  }
}

async function connect(): Promise<MessageBus | null> {
  const busAddress = address()
  if (!busAddress) return null
  let bus: MessageBus | null = null
  try {
    bus = dbus.sessionBus({ busAddress, timeout: 2000, reconnect: true })
    bus.connection.on('error', () => {}) // without a listener a lost bus would end the process
    await bus.getId()
    return bus
  } catch {
    bus?.connection.end()
    bus?.connection.stream.destroy() // a bus that never answers never ends its side either
    return null
  }
}

function address(): string | null {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env
  if (DBUS_SESSION_BUS_ADDRESS) return DBUS_SESSION_BUS_ADDRESS
  const socket = `${XDG_RUNTIME_DIR}/bus`
  return XDG_RUNTIME_DIR && existsSync(socket) ? `unix:path=${socket}` : null
}
