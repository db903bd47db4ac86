import dbus from 'dbus-native'

/** A desktop's session bus, for `DBUS_SESSION_BUS_ADDRESS`. */
export async function startSessionBus(): Promise<{ readonly address: string; close(): void }> {
  const broker = dbus.createBroker()
  await new Promise<void>((resolve) => broker.listen(() => resolve()))
  return { address: broker.address() ?? '', close: () => void broker.close() }
}

/** What shows notifications on the session bus. `click` is the user's, on the latest one. */
export async function startNotificationService() {
  const bus = dbus.sessionBus()
  const shown: [title: string, body: string][] = []
  const name = 'org.freedesktop.Notifications'
  const service = dbus.defineInterface({
    name,
    methods: {
      GetServerInformation: { out: { name: 's' }, handler: () => 'test' },
      Notify: {
        in: { app: 's', id: 'u', icon: 's', title: 's', body: 's', actions: 'as', hints: 'a{sv}', ms: 'i' },
        out: { id: 'u' },
        handler: ({ title, body }) => shown.push([title, body]),
      },
    },
    signals: { ActionInvoked: { args: { id: 'u', key: 's' } } },
  })
  await bus.export('/org/freedesktop/Notifications', service)
  await bus.ownName(name)
  return { bus, shown, click: () => service.emit.ActionInvoked(shown.length, 'default') }
}
