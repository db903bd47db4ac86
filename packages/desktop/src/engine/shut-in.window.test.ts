import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { afterAll, expect, test } from 'vitest'
import { MAIN, openTestWindows, pageScript, type TestWindows } from '../testing/windows.ts'
import type { EngineWindow } from '../window/window.ts'

let system: TestWindows
afterAll(() => system.end())

test('no script in a page reaches the network, another page or a file', async () => {
  const heard: string[] = []
  const server = createServer((socket) => {
    heard.push('a connection')
    socket.destroy()
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const datagrams = createSocket('udp4').on('message', () => heard.push('a datagram'))
  datagrams.bind(port, '127.0.0.1')
  await once(datagrams, 'listening')

  system = await openTestWindows('<h1>Inside</h1>', await pageScript('break-out.ts'))
  const window = system.windows.open(MAIN, {}) as EngineWindow
  await window.loaded
  const tried = await window.page.evaluate(`breakOut('127.0.0.1:${port}')`)
  expect(tried).toContain('navigation') // the last of them
  await setTimeout(1000) // some of it is tried late
  expect(heard).toEqual([])
  expect(await window.page.evaluate(`document.querySelector('h1').textContent + location.href`)).toBe(
    'Insidehttps://tolvanemail/index.html',
  )
  const targets = await window.tab?.engine.send('Target.getTargets')
  expect(targets?.targetInfos.filter(({ type }) => type === 'page')).toHaveLength(1)
  const links = new Set(system.links.map((link) => new URL(link).pathname))
  expect(links).toEqual(new Set(['/new-form', '/window', '/link', '/download', '/navigation'])) // for the system's browser

  connect(port, '127.0.0.1') // the ears work
  datagrams.send('a', port, '127.0.0.1')
  await expect.poll(() => heard.toSorted()).toEqual(['a connection', 'a datagram'])
  server.close()
  datagrams.close()
})
