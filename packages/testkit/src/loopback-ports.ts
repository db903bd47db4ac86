import { randomInt } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { loopbackPortFree } from '@tolvane/core/loopback-port.ts'
import { onTestFinished } from 'vitest'

/**
 * For what has to name its port before it listens. The system gives out ports from 32768 on, also to whoever connects, so
 * one from there could be taken by the time it is needed.
 */
export async function freePort(): Promise<number> {
  const port = randomInt(20_000, 32_000)
  return (await loopbackPortFree(port)) ? port : freePort()
}

/** Takes a port until the test ends. */
export async function occupy(port: number): Promise<void> {
  const server = createServer().listen(port, '127.0.0.1')
  onTestFinished(() => void server.close())
  await once(server, 'listening')
}
