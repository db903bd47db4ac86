import dbus from 'dbus-native'
import type { SessionBus } from './session-bus.ts'

/** Launchers such as Unity, KDE, Dash to Dock and Plank show it on the icon of the desktop file with that name. */
export async function setBadge(sessionBus: SessionBus, desktopFile: string, count: number): Promise<void> {
  const bus = await sessionBus()
  const values = { count: new dbus.Variant('x', count), 'count-visible': count > 0 }
  const body = [`application://${desktopFile}`, values]
  bus?.sendSignal('/', 'com.canonical.Unity.LauncherEntry', 'Update', 'sa{sv}', body)
}
