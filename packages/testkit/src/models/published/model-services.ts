/*
 * Answers model requests on a loopback HTTP server with scripted server-sent events, and makes the
 * sign-in tokens that go with it. A POST to a model path is read whole and put on record, then
 * gets either the standing refusal or a stream built from the oldest queued tool, or from the
 * fixed answer once the queue is empty. The queue, the refusal and the record are shared by both
 * services, so one reset clears them all.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer } from 'node:stream/consumers'
import { zstdDecompressSync } from 'node:zlib'

const ANSWER = '{"category":"fyi"}'
/**
 * The closing message_delta in claudeEvents writes the 7 out again, so the two must change
 * together.
 */
const USAGE = { input: 40, cached: 60, output: 7 }

/**
 * The services behind Codex and Claude Code, on this machine, as the published commands speak to them. No sign-in can be
 * renewed there.
 */
export class ModelServices {
  /** What was asked of a model, as it came. */
  readonly asked: string[] = []
  /** What every request to a model is answered with, in place of `{"category":"fyi"}`. */
  refusal: { readonly status: number; readonly error: object } | null = null
  readonly #tools: object[] = []
  readonly #server = createServer((request, response) => void this.#respond(request, response))

  static async start(): Promise<ModelServices> {
    const services = new ModelServices()
    // Port 0 lets the system pick a free port, so several instances can run side by side. It is
    // known only once the server listens.
    await new Promise<void>((listening) => services.#server.listen(0, '127.0.0.1', listening))
    return services
  }

  get address(): string {
    // The server has no port before it listens or after it has closed, so this works only between
    // start and stop.
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  /** The model uses these before it answers, one in each request. They are in its service's own form. */
  next(...tools: object[]): void {
    this.#tools.push(...tools)
  }

  reset(): void {
    // Emptied in place, so a test that holds on to the array sees the reset too.
    this.asked.length = 0
    this.refusal = null
    this.#tools.length = 0
  }

  async stop(): Promise<void> {
    // The callback of close waits for open connections to end, so those that a client keeps alive
    // are cut first.
    this.#server.closeAllConnections()
    await new Promise((closed) => this.#server.close(closed))
  }

  async #respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname } = new URL(request.url ?? '', this.address)
    const json = (status: number, body: object) =>
      response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))

    // This has to precede the method check, because a WebSocket handshake is a GET and would get
    // the 404.
    if (request.headers.upgrade) return void response.writeHead(426).end() // Codex then goes on over HTTP.
    if (pathname === '/oauth/token') return void json(401, { error: { code: 'refresh_token_expired' } })
    const events = pathname === '/v1/responses' ? codexEvents : pathname === '/v1/messages' ? claudeEvents : null
    if (request.method !== 'POST' || events === null) return void json(404, { error: { message: 'Not here.' } })

    const body = await buffer(request)
    // Decoded from bytes, since a compressed body would not survive being read as text. Recording
    // comes before the refusal, so refused requests count as asked too.
    this.asked.push((request.headers['content-encoding'] === 'zstd' ? zstdDecompressSync(body) : body).toString())
    // A refusal holds for every later request until it is cleared, and uses up no tool.
    if (this.refusal) return void json(this.refusal.status, { type: 'error', error: this.refusal.error })
    response.writeHead(200, { 'content-type': 'text/event-stream' })
    // One shift per request: after next(a, b), three requests get a, b and then the answer.
    for (const event of events(this.#tools.shift()))
      response.write(`event: ${event.type}\ndata: ${JSON.stringify(event)}\n\n`)
    response.end()
  }
}

/** Somebody's sign-in with ChatGPT, as Codex keeps it. */
export function codexTokens() {
  const account = { chatgpt_plan_type: 'plus', chatgpt_user_id: 'ada', chatgpt_account_id: 'made-up' }
  // The exp claim counts in seconds while Date.now() gives milliseconds. The token runs out one
  // day after it is made.
  const claims = {
    email: 'ada@example.com',
    exp: Math.floor(Date.now() / 1000) + 86_400,
    'https://api.openai.com/auth': account,
  }
  const token = [{ alg: 'none' }, claims, 'unsigned']
    .map((part) => Buffer.from(JSON.stringify(part)).toString('base64url'))
    .join('.')
  return { id_token: token, access_token: token, refresh_token: 'made-up' }
}

type Events = readonly { readonly type: string; readonly [field: string]: unknown }[]

function codexEvents(tool?: object): Events {
  const said = { type: 'message', role: 'assistant', id: 'msg_1', content: [{ type: 'output_text', text: ANSWER }] }
  // Here the input count includes the cached tokens: 40 + 60 = 100, and the total is 107.
  // claudeEvents reports the 40 and the 60 apart.
  const usage = {
    input_tokens: USAGE.input + USAGE.cached,
    input_tokens_details: { cached_tokens: USAGE.cached },
    output_tokens: USAGE.output,
    output_tokens_details: { reasoning_tokens: 0 },
    total_tokens: USAGE.input + USAGE.cached + USAGE.output,
  }
  return [
    { type: 'response.created', response: { id: 'resp_1' } },
    { type: 'response.output_item.done', output_index: 0, item: tool ?? said },
    { type: 'response.completed', response: { id: 'resp_1', usage } },
  ]
}

function claudeEvents(tool?: object): Events {
  const usage = { input_tokens: USAGE.input, cache_read_input_tokens: USAGE.cached, output_tokens: USAGE.output }
  const message = { id: 'msg_1', type: 'message', role: 'assistant', model: 'claude', content: [], usage }
  // A tool needs an input field. It starts with an empty input, and the real one follows as JSON
  // text in a single delta: { a: 1 } arrives as '{"a":1}'.
  const delta = tool
    ? { type: 'input_json_delta', partial_json: JSON.stringify((tool as { input: object }).input) }
    : { type: 'text_delta', text: ANSWER }
  return [
    { type: 'message_start', message },
    {
      type: 'content_block_start',
      index: 0,
      content_block: tool ? { ...tool, input: {} } : { type: 'text', text: '' },
    },
    { type: 'content_block_delta', index: 0, delta },
    { type: 'content_block_stop', index: 0 },
    { type: 'message_delta', delta: { stop_reason: tool ? 'tool_use' : 'end_turn' }, usage: { output_tokens: 7 } },
    { type: 'message_stop' },
  ]
}
