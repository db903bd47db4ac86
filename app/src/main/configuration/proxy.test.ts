import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, onTestFinished, test, vi } from 'vitest'
import { goThroughProxy } from './proxy.ts'

async function listen(answer: string): Promise<{ readonly host: string; readonly asked: string[] }> {
  const asked: string[] = []
  const server = createServer((request, response) => response.end(`${answer} ${request.url}`))
  server.on('connect', ({ url = '' }, socket) => {
    asked.push(url)
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void server.close())
  return { host: `127.0.0.1:${(server.address() as AddressInfo).port}`, asked }
}

test('what leaves the machine takes the proxy, and what stays here does not', async () => {
  const [proxy, here] = await Promise.all([listen('proxy'), listen('here')])
  const env = { HTTPS_PROXY: proxy.host, HTTP_PROXY: proxy.host, NO_PROXY: 'intranet.invalid' }
  goThroughProxy(env)
  expect(env.HTTPS_PROXY).toBe(`http://${proxy.host}`) // the sign-in to Google takes no other form
  await expect(fetch('https://mail.invalid/')).rejects.toThrow()
  await expect(fetch('https://intranet.invalid/')).rejects.toThrow()
  expect(proxy.asked).toEqual(['mail.invalid:443'])
  const port = here.host.split(':')[1]
  for (const name of ['127.0.0.1', 'localhost'])
    expect(await (await fetch(`http://${name}:${port}/?code=1`)).text()).toBe('here /?code=1')
})

test('a proxy that is none keeps nobody from starting, and its password out of the log', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  goThroughProxy({ HTTPS_PROXY: 'ftp://ana:secret@[proxy' })
  expect(warn).toHaveBeenCalledOnce()
  expect(JSON.stringify(warn.mock.calls)).not.toContain('secret')
})
