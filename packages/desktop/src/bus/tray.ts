import dbus, { type MessageBus } from 'dbus-native'
import type { Desktop, Tray } from '../desktop.ts'
import { type ArgbImage, readArgbImage } from './argb-image.ts'
import { type SessionBus, watchService } from './session-bus.ts'
import { MENU_PATH, TrayMenu } from './tray-menu.ts'

const ICON = 'org.kde.StatusNotifierItem'
const ICON_PATH = '/StatusNotifierItem'
const PANELS = 'org.kde.StatusNotifierWatcher'

type TrayOptions = Parameters<Desktop['createTray']>[0]

export async function createTray(sessionBus: SessionBus, options: TrayOptions): Promise<Tray> {
  const image = readArgbImage(options.image)
  const bus = await sessionBus()
  if (!bus) return noTray('no D-Bus session to reach a panel')
  return await showTray(bus, options, image).catch((error: Error) => noTray(error.message)) // the bus went meanwhile
}

function noTray(missing: string): Tray {
  return { missing, setToolTip() {}, setMenu() {}, remove() {} }
}

async function showTray(bus: MessageBus, { title, onClick }: TrayOptions, image: ArgbImage): Promise<Tray> {
  const menu = new TrayMenu(bus)
  let toolTip = title
  await menu.offer()
  await bus.export(
    ICON_PATH,
    iconInterface(title, image, () => toolTip, onClick),
  )
  const name = await bus.ownName(`${ICON}-${process.pid}-1`)
  const register = () => registerAtPanels(bus, name.name)
  // A panel that comes later, or starts again, has never heard of the icon.
  const stopWatching = await watchService(bus, PANELS, (isThere) => isThere && register())
  return {
    missing: (await register()) ? null : 'no panel on this desktop takes icons',
    setToolTip(text) {
      toolTip = text
      bus.sendSignal(ICON_PATH, ICON, 'NewToolTip')
    },
    setMenu: (items) => menu.set(items),
    remove() {
      bus.unexportInterface(ICON_PATH)
      bus.unexportInterface(MENU_PATH)
      void Promise.allSettled([stopWatching(), name.release()]) // a bus that has gone has forgotten both
    },
  }
}

async function registerAtPanels(bus: MessageBus, name: string): Promise<boolean> {
  const call = { destination: PANELS, path: '/StatusNotifierWatcher', interface: PANELS }
  const member = 'RegisterStatusNotifierItem'
  return await bus.invoke({ ...call, member, signature: 's', body: [name] }).then(
    () => true,
    () => false,
  )
}

function iconInterface(title: string, image: ArgbImage, toolTip: () => string, onClick: () => void) {
  const fixed = (type: string, value: unknown) => ({ type, value, access: 'read' }) as const
  const click = { in: { x: 'i', y: 'i' }, handler: () => void setImmediate(onClick) }
  return dbus.defineInterface({
    name: ICON,
    properties: {
      Category: fixed('s', 'Communications'),
      Id: fixed('s', title),
      Title: fixed('s', title),
      Status: fixed('s', 'Active'),
      WindowId: fixed('i', 0),
      IconName: fixed('s', ''),
      IconThemePath: fixed('s', ''),
      IconPixmap: fixed('a(iiay)', [image]),
      OverlayIconName: fixed('s', ''),
      OverlayIconPixmap: fixed('a(iiay)', []),
      AttentionIconName: fixed('s', ''),
      AttentionIconPixmap: fixed('a(iiay)', []),
      AttentionMovieName: fixed('s', ''),
      ToolTip: { type: '(sa(iiay)ss)', access: 'read', get: () => ['', [], toolTip(), ''] },
      ItemIsMenu: fixed('b', false),
      Menu: fixed('o', MENU_PATH),
    },
    methods: {
      Activate: click,
      SecondaryActivate: click,
      ContextMenu: { in: { x: 'i', y: 'i' }, handler: () => {} },
      Scroll: { in: { delta: 'i', orientation: 's' }, handler: () => {} },
    },
  })
}
