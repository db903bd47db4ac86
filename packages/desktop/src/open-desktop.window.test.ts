import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, onTestFinished, test } from 'vitest'

test('a machine without display, bus and keyring opens, says what is missing, and quits', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  mkdirSync(path.join(folder, 'pages'))
  writeFileSync(path.join(folder, 'pages/index.html'), '<!doctype html><title>TolvaneMail</title><h1>It opens</h1>')
  const program = `
    import { openDesktop } from ${JSON.stringify(path.join(import.meta.dirname, 'open-desktop.ts'))}
    const size = { width: 800, height: 600 }
    const kind = { name: 'main', title: 'TolvaneMail', size, leastSize: size }
    const desktop = openDesktop({
      name: 'TolvaneMail',
      version: '1.2.3',
      appFolder: '/opt/tolvanemail/app',
      windowKinds: [kind],
      pages: 'pages',
      bridgeScript: '',
    })
    console.log('first:', await desktop.lifecycle.takeInstanceLock({ isOutdated: () => false, comeForward() {} }))
    console.log('secrets:', await desktop.secrets.open(false))
    const image = ${JSON.stringify(path.join(import.meta.dirname, '../../../build/tray.png'))}
    console.log('tray:', (await desktop.createTray({ title: 'TolvaneMail', image, onClick() {} })).missing)
    console.log('notifications:', desktop.notifications.isSupported())
    desktop.setBadge(3)
    const window = desktop.windows.open(kind, {})
    await window.loaded
    console.log('page:', await window.page.evaluate('document.querySelector("h1").textContent'))
    desktop.lifecycle.onQuit(() => console.log('windows left:', desktop.windows.all().length))
    desktop.lifecycle.quit()
  `
  const env = { PATH: process.env.PATH, HOME: folder }
  const args = ['--input-type=module', '--eval', program]
  const child = spawn(process.execPath, args, { cwd: folder, env, stdio: ['ignore', 'pipe', 'pipe'] })
  const [output, errors] = await Promise.all([text(child.stdout), text(child.stderr)])
  expect(errors).toBe(
    '[windows] this machine has no display: the windows are drawn off screen, where nobody sees them.\n',
  )
  expect(output.trim().split('\n')).toEqual([
    'first: true',
    'secrets: there is no D-Bus session to reach one. Start from a desktop that has gnome-keyring, KWallet or KeePassXC',
    'tray: no D-Bus session to reach a panel',
    'notifications: false',
    'page: It opens',
    'windows left: 0',
  ])
})
