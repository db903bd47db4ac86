import { scriptedService } from '@tolvane/testkit/scripted-service.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { NoAnswerError, NotSentError, NotSignedInError } from './mail-errors.ts'
import { type ProviderOptions, type ProviderRefusal, ProviderRequests } from './provider-requests.ts'
import { inBackground, RequestGate } from './request-gate.ts'

const URL_ASKED = 'https://mail.example/x'
const WRITE = { method: 'POST', url: URL_ASKED, body: {} }

async function toRefusal({ status, statusText }: Response): Promise<ProviderRefusal> {
  return Object.assign(new Error(`Refused with ${status}`), {
    status,
    detail: statusText,
    isTransient: status === 429 || status >= 500,
    isRateLimit: status === 429,
    refusesToken: status === 401 && statusText === 'own',
  })
}

function requestsOf(answers: Response[], options: Partial<ProviderOptions> = {}) {
  const asked: (string | undefined)[] = []
  const service = scriptedService(answers)
  const token = async (refused?: string) => `token ${asked.push(refused)}`
  return { ...service, asked, provider: new ProviderRequests('google', { ...service, token, ...options }, toRefusal) }
}

const refused = (status: number, statusText = 'own') => new Response(null, { status, statusText })

test('one refused token is replaced, also for a write; a second one means signing in again', async () => {
  const { provider, asked } = requestsOf([refused(401), Response.json(1), refused(401), refused(401)])
  expect(await provider.once(WRITE)).toBe(1)
  expect(asked).toEqual([undefined, 'token 1'])
  await expect(provider.retried(WRITE)).rejects.toThrow(NotSignedInError)
})

test('a mail that was refused with both tokens was not sent', async () => {
  const { provider } = requestsOf([refused(401), refused(401)])
  await expect(provider.delivering(WRITE)).rejects.toThrow(NotSentError)
})

test('a refusal without a word may be the provider’s, so it gets another token, but says nothing of the grant', async () => {
  const { provider, asked } = requestsOf([
    refused(401, ''),
    Response.json(1),
    refused(401, ''),
    refused(401, ''),
    new Response('<h1>Welcome to our hotel</h1>'),
  ])
  expect(await provider.once(WRITE)).toBe(1)
  expect(asked).toEqual([undefined, 'token 1'])
  await expect(provider.once(WRITE)).rejects.toMatchObject({ status: 401 })
  await expect(provider.once(WRITE)).rejects.toThrow(NoAnswerError)
})

test('what was refused for its rate is asked again, be it a write; a failed write is not', async () => {
  const { provider, requests } = requestsOf([refused(429), Response.json(1), refused(503), Response.json(2)])
  expect(await provider.delivering(WRITE)).toBe(1)
  await expect(provider.once(WRITE)).rejects.toMatchObject({ status: 503 })
  expect(requests).toHaveLength(3)
})

test('work in the background goes on after any number of such refusals', async () => {
  const { provider } = requestsOf([...Array.from({ length: 20 }, () => refused(429)), Response.json('here')])
  expect(await inBackground(() => provider.retried(WRITE))).toBe('here')
})

test('a connection that says nothing is given up, one that keeps talking is not', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const silent = requestsOf([], {
    fetch: (_, init) =>
      new Promise((_resolve, reject) => init?.signal?.addEventListener('abort', () => reject(init.signal?.reason))),
  })
  const unanswered = expect(silent.provider.once(WRITE)).rejects.toThrow(NoAnswerError)
  await vi.advanceTimersByTimeAsync(60_000)
  await unanswered

  let words = 0
  const talk = new ReadableStream({
    async pull(stream) {
      await vi.advanceTimersByTimeAsync(30_000)
      stream.enqueue(Buffer.from(`${++words}`))
      if (words === 6) stream.close()
    },
  })
  const talking = requestsOf([], {
    fetch: async (_, init) => {
      init?.signal?.addEventListener('abort', () => talk.cancel(init.signal?.reason))
      return new Response(talk)
    },
  })
  expect(await talking.provider.once(WRITE)).toBe(123456)
})

test('a mailbox that is closed for long refuses what the user waits for, and keeps the rest waiting', async () => {
  const { clock } = scriptedService([])
  const gate = new RequestGate({ atOnce: 4, clock })
  const reason = new Error('Retry in 15 minutes')
  gate.closeFor(900_000, reason)
  await expect(gate.pass(0, async () => 1)).rejects.toBe(reason)
  const from = clock.now().getTime()
  expect(await inBackground(() => gate.pass(0, async () => clock.now().getTime() - from))).toBe(900_000)
})
