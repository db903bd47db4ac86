import net from 'node:net'
import path from 'node:path'
import dbus from 'dbus-native'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { showFile } from '../open-outside.ts'
import { startNotificationService, startSessionBus } from '../testing/notification-service.ts'
import { setBadge } from './badge.ts'
import { BusNotifications } from './notifications.ts'
import { onSignal, sessionBus } from './session-bus.ts'
import { createTray } from './tray.ts'

const IMAGE = path.join(import.meta.dirname, '../../../../build/tray.png')

let desktopBus: Awaited<ReturnType<typeof startSessionBus>>
beforeAll(async () => {
  desktopBus = await startSessionBus()
})
beforeEach(() => void vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktopBus.address))
afterAll(() => desktopBus.close())

test('the icon comes to a panel that starts later, and to the next one', async () => {
  const tray = await createTray(sessionBus(), { title: 'TolvaneMail', image: IMAGE, onClick() {} })
  expect(tray.missing).toBe('no panel on this desktop takes icons')
  for (const _ of ['first', 'second']) {
    const panel = await startPanel()
    await expect.poll(() => panel.icons).toHaveLength(1)
    await panel.bus.close()
  }
  tray.remove()
})

test('the panel shows the menu and tells what was chosen', async () => {
  const panel = await startPanel()
  const onClick = vi.fn()
  const openBrief = vi.fn()
  const setAtLogin = vi.fn()
  const tray = await createTray(sessionBus(), { title: 'TolvaneMail', image: IMAGE, onClick })
  expect(tray.missing).toBeNull()
  tray.setToolTip('TolvaneMail · 7 awaiting you')
  tray.setMenu([
    { kind: 'text', label: 'TolvaneMail · 7 awaiting you' },
    { kind: 'separator' },
    { kind: 'command', label: 'Daily_brief', choose: openBrief },
    { kind: 'check', label: 'Open at login', checked: false, choose: setAtLogin },
  ])

  const icon = await panel.bus.proxy(panel.icons[0], '/StatusNotifierItem', { interface: 'org.kde.StatusNotifierItem' })
  const { ToolTip, IconPixmap, Menu } = await icon.$props.$all()
  expect(ToolTip).toEqual(['', [], 'TolvaneMail · 7 awaiting you', ''])
  expect(IconPixmap).toEqual([[64, 64, expect.any(Buffer)]])
  await icon.Activate(0, 0)
  await expect.poll(() => onClick).toHaveBeenCalledOnce()

  const menu = await panel.bus.proxy(panel.icons[0], String(Menu), { interface: 'com.canonical.dbusmenu' })
  const rows = async () => {
    const [, [, , children]] = await menu.GetLayout(0, -1, [])
    return children.map(([, properties]: [number, object]) => properties)
  }
  expect(await rows()).toEqual([
    { label: 'TolvaneMail · 7 awaiting you', enabled: false },
    { type: 'separator' },
    { label: 'Daily__brief', enabled: true },
    { label: 'Open at login', enabled: true, 'toggle-type': 'checkmark', 'toggle-state': 0 },
  ])
  for (const item of [1, 3, 4]) await menu.Event(item, 'clicked', new dbus.Variant('i', 0), 0)
  await expect.poll(() => setAtLogin).toHaveBeenCalledExactlyOnceWith(true)
  expect(openBrief).toHaveBeenCalledOnce()
  expect((await rows())[3]['toggle-state']).toBe(1)

  tray.remove()
  await expect.poll(() => panel.bus.nameHasOwner(panel.icons[0])).toBe(false)
  await panel.bus.close()
})

test('a notification shows the text as it is, and its click arrives', async () => {
  const notifications = new BusNotifications(sessionBus(), 'TolvaneMail')
  expect(notifications.isSupported()).toBe(false)
  const service = await startNotificationService()
  await expect.poll(() => notifications.isSupported()).toBe(true)

  const onClick = vi.fn()
  notifications.show({ title: 'A <b>\0 & B', body: 'Scored <95> & rising.', onClick })
  await expect.poll(() => service.shown).toEqual([['A <b> & B', 'Scored &lt;95&gt; &amp; rising.']])
  const click = () => {
    service.click()
    return onClick
  }
  await expect.poll(click).toHaveBeenCalled()

  await service.bus.close()
  await expect.poll(() => notifications.isSupported()).toBe(false)
})

test('the launcher hears the number, and that there is none', async () => {
  const launcher = dbus.sessionBus()
  await launcher.watch("type='signal',interface='com.canonical.Unity.LauncherEntry'")
  const heard: unknown[] = []
  onSignal(launcher, 'com.canonical.Unity.LauncherEntry', (_, values) => heard.push(values))
  const bus = sessionBus()
  await setBadge(bus, 'tolvanemail.desktop', 7)
  await setBadge(bus, 'tolvanemail.desktop', 0)
  await expect
    .poll(() => heard)
    .toEqual([
      ['application://tolvanemail.desktop', { count: 7n, 'count-visible': true }],
      ['application://tolvanemail.desktop', { count: 0n, 'count-visible': false }],
    ])
  await launcher.close()
})

test('the file manager is asked to select the file', async () => {
  const manager = dbus.sessionBus()
  const selected: string[] = []
  const ShowItems = {
    in: { urls: 'as', startupId: 's' },
    handler: ({ urls }: { urls: string[] }) => void selected.push(...urls),
  }
  const name = 'org.freedesktop.FileManager1'
  await manager.export('/org/freedesktop/FileManager1', dbus.defineInterface({ name, methods: { ShowItems } }))
  await manager.ownName(name)
  await showFile(sessionBus(), '/home/ana/Angebot #1 für Jo.pdf')
  expect(selected).toEqual(['file:///home/ana/Angebot%20%231%20f%C3%BCr%20Jo.pdf'])
  await manager.close()
})

test('a bus that is not there, or never answers, is none', async () => {
  const silent = net.createServer().listen(0, '127.0.0.1')
  await new Promise((resolve) => silent.once('listening', resolve))
  const { port } = silent.address() as net.AddressInfo
  const addresses = ['unix:path=/nonexistent/bus', 'nonsense', `tcp:host=127.0.0.1,port=${port}`]
  for (const address of addresses) {
    vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', address)
    const tray = await createTray(sessionBus(), { title: 'TolvaneMail', image: IMAGE, onClick() {} })
    expect(tray.missing).toBe('no D-Bus session to reach a panel')
    tray.setMenu([])
  }
  silent.close()
})

async function startPanel() {
  const bus = dbus.sessionBus()
  const icons: string[] = []
  const RegisterStatusNotifierItem = {
    in: { name: 's' },
    handler: ({ name }: { name: string }) => void icons.push(name),
  }
  const name = 'org.kde.StatusNotifierWatcher'
  await bus.export('/StatusNotifierWatcher', dbus.defineInterface({ name, methods: { RegisterStatusNotifierItem } }))
  await bus.ownName(name)
  return { bus, icons }
}
