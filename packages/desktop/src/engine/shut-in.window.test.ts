import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { type AddressInfo, connect, createServer } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { MAIN, openTestWindows, pageScript, type TestWindows } from '../testing/windows.ts'
import type { EngineWindow } from '../window/window.ts'

let system: TestWindows
afterEach(() => system.end())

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
  expect(system.links).toEqual([]) // the system's browser would carry out what stands in an address

  connect(port, '127.0.0.1') // the ears work
  datagrams.send('a', port, '127.0.0.1')
  await expect.poll(() => heard.toSorted()).toEqual(['a connection', 'a datagram'])
  server.close()
  datagrams.close()
})

test('a link opens in the system’s browser when the user follows it, never when a script does', async () => {
  const links = ['a', 'b'].map((id) => `<p><a id=${id} href="https://example.com/${id}">Some link</a>`)
  system = await openTestWindows(links.join('').replace('id=b', 'id=b target=_blank'))
  const window = system.windows.open(MAIN, {}) as EngineWindow
  await window.loaded
  for (const id of ['a', 'b']) {
    const place = `${id}.focus(); ${id}.click(); ${id}.getBoundingClientRect().toJSON()`
    const { x, y } = (await window.page.evaluate(place)) as { x: number; y: number }
    await window.page.clickMouse(x + 5, y + 5)
    await window.page.pressKey('Enter')
  }
  const twice = ['a', 'a', 'b', 'b'].map((id) => `https://example.com/${id}`)
  await expect.poll(() => system.links).toEqual(twice)
})

test('of the mouse’s buttons only the left and the middle one follow a link', async () => {
  system = await openTestWindows('<a href="https://example.com/">Some link</a>')
  const window = system.windows.open(MAIN, {}) as EngineWindow
  await window.loaded
  const opened: string[] = []
  for (const button of ['right', 'back', 'forward', 'middle', 'left'] as const) {
    const at = { x: 15, y: 15, button, clickCount: 1 }
    await window.tab?.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...at })
    await window.tab?.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...at })
    await window.page.evaluate('app.ask()') // on the same way, behind the link
    if (system.links.length > opened.length) opened.push(button)
  }
  expect(opened).toEqual(['middle', 'left'])
})
