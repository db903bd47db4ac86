import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { finished } from 'node:stream'
import { RedirectPortBusyError } from '@tolvane/core/mail-errors.ts'

export interface SignInCallbackOptions {
  readonly port: number
  readonly redirectUri: string
  /** The browser has to bring it back. Anyone else on this machine could call the port, too. */
  readonly state: string
  readonly timeoutMs: number
}

/** Waits for the browser to come back from the consent page, and lets its tab wait until the sign-in is through. */
export class SignInCallback {
  readonly #options: SignInCallbackOptions
  readonly #server = createServer((request, response) => this.#answer(request, response))
  readonly #closed = new Promise<void>((resolve) => this.#server.once('close', resolve))
  readonly #code = Promise.withResolvers<string>()
  #timer?: NodeJS.Timeout
  #waitingTab: ServerResponse | null = null
  #ended = false

  private constructor(options: SignInCallbackOptions) {
    this.#options = options
    this.#code.promise.catch(() => {}) // it may fail before anybody waits for it
  }

  static async listen(options: SignInCallbackOptions): Promise<SignInCallback> {
    const callback = new SignInCallback(options)
    await callback.#listen()
    return callback
  }

  /** Redeemable for tokens. Fails with Google's own word when the user or Google declined. */
  get code(): Promise<string> {
    return this.#code.promise
  }

  /** Tells the waiting tab how the sign-in ended. Resolves when nothing listens any more. */
  async end(failure?: unknown): Promise<void> {
    if (!this.#ended) {
      this.#ended = true
      this.#stopWaiting()
      this.#code.reject(failure)
      // A browser opens connections in advance. Without a request on them, they would keep the server for a minute.
      const closeAll = () => this.#server.closeAllConnections()
      if (this.#waitingTab) {
        finished(this.#waitingTab, closeAll)
        sendPage(this.#waitingTab, failure === undefined ? SUCCESS : FAILURE)
      } else closeAll()
    }
    await this.#closed
  }

  async #listen(): Promise<void> {
    const { port, redirectUri, timeoutMs } = this.#options
    this.#server.listen(port, '127.0.0.1')
    try {
      await once(this.#server, 'listening')
    } catch (error) {
      throw (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
        ? new RedirectPortBusyError(port, redirectUri)
        : error
    }
    this.#server.on('error', (error) => this.end(error))
    const timedOut = () => this.end(new Error('Timed out waiting for the browser to complete sign-in.'))
    this.#timer = setTimeout(timedOut, timeoutMs).unref()
  }

  #answer(request: IncomingMessage, response: ServerResponse): void {
    response.setHeader('Connection', 'close')
    const { url = '', method } = request
    const isOver = this.#ended || this.#waitingTab !== null
    if (isOver || method !== 'GET' || url.split('?', 1)[0] !== '/') return void response.writeHead(404).end()

    const query = new URL(url, this.#options.redirectUri).searchParams
    if (query.get('state') !== this.#options.state) return void sendPage(response, UNEXPECTED)
    const code = query.get('code')
    const error = query.get('error')
    if (!code && !error) return void response.writeHead(400).end()

    this.#waitingTab = response
    this.#stopWaiting()
    if (error) void this.end(new Error(error))
    else this.#code.resolve(code ?? '')
  }

  #stopWaiting(): void {
    clearTimeout(this.#timer)
    this.#server.close()
  }
}

interface CallbackPage {
  readonly status: number
  readonly message: string
  readonly colour: string
}

const WARNING = '#d97a6c'

const SUCCESS: CallbackPage = {
  status: 200,
  message: 'TolvaneMail is connected. You can close this tab.',
  colour: '#f1f1f2',
}

const FAILURE: CallbackPage = {
  status: 400,
  message: 'Sign-in failed. Close this tab and try again from TolvaneMail.',
  colour: WARNING,
}

const UNEXPECTED: CallbackPage = {
  status: 400,
  message: 'This sign-in response was not expected. Return to TolvaneMail.',
  colour: WARNING,
}

function sendPage(response: ServerResponse, { status, message, colour }: CallbackPage): void {
  response.writeHead(status, { 'Content-Type': 'text/html' })
  response.end(callbackPage(message, colour))
}

function callbackPage(message: string, colour: string): string {
  return `<!doctype html><title>TolvaneMail</title><body style="margin:0;min-height:100vh;display:grid;place-items:center;background:#1a1b1c;color:${colour};font:16px system-ui,sans-serif"><p>${message}</p></body>`
}
