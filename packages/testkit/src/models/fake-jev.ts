/*
 * Answers classification requests over real HTTP, on a free port of this machine. A request with
 * the right path and key is kept in `requests` and uses up the oldest turn from `next`. With no
 * turn left it gets a judgement, made of what `know` was told and otherwise of a hash of question
 * id and subject, so the same mail is judged alike each time. Requests turned away with 404 or 401
 * are neither kept nor cost a turn.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import type { JevAnswer, JevQuestion, JevQuestions } from '@tolvane/providers/jev-answers.ts'
import { chanceOf, type Knowledge, subjectOf } from './made-up-answer.ts'

/** What the service does with one request, instead of judging. */
export type JevTurn =
  | { readonly status: number; readonly retryAfter?: string }
  /** Text as it stands, anything else as JSON. */
  | { readonly body: unknown }
  | { readonly hangs: true }

export interface JevRequest {
  readonly model: string
  readonly state: unknown
  readonly questions: JevQuestions
}

/** The Jev classification service, on this machine: `TOLVANE_JEV_URL` is its address. */
export class FakeJev {
  /** The key that it takes. Null: any. */
  key: string | null = null
  readonly requests: JevRequest[] = []
  readonly #turns: JevTurn[] = []
  readonly #knowledge: Knowledge[] = []
  readonly #server = createServer((request, response) => this.#respond(request, response))

  static async start(): Promise<FakeJev> {
    const jev = new FakeJev()
    // Port 0 lets the system pick a free one. It is known only once the server listens, so
    // `address` works only after this.
    await new Promise<void>((listening) => jev.#server.listen(0, '127.0.0.1', listening))
    return jev
  }

  get address(): string {
    return `http://127.0.0.1:${(this.#server.address() as AddressInfo).port}`
  }

  /** For the next requests with the right key, one each. */
  next(...turns: JevTurn[]): void {
    this.#turns.push(...turns)
  }

  /** By question id: the probability of yes, the option, or the level that it answers about mail that holds the text. */
  know(about: string, answers: Readonly<Record<string, number | string>>): void {
    this.#knowledge.push({ about, answers })
  }

  async stop(): Promise<void> {
    // A turn that hangs leaves its connection open, and `close` would wait for it. So the
    // connections are cut first.
    this.#server.closeAllConnections()
    await new Promise((closed) => this.#server.close(closed))
  }

  async #respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method !== 'POST' || request.url !== '/v1/systemone') return void response.writeHead(404).end()
    const [scheme, key] = (request.headers.authorization ?? '').split(' ')
    if (scheme !== 'Bearer' || !key || (this.key !== null && key !== this.key))
      return void response.writeHead(401).end()
    const asked = (await json(request)) as JevRequest
    this.requests.push(asked)
    const turn = this.#turns.shift() ?? { body: this.#judgement(asked) }
    // The response is never ended: the caller waits until it gives up or `stop` cuts the
    // connection.
    if ('hangs' in turn) return
    if ('status' in turn) {
      return void response.writeHead(turn.status, turn.retryAfter ? { 'retry-after': turn.retryAfter } : {}).end()
    }
    response.writeHead(200, { 'content-type': 'application/json' })
    response.end(typeof turn.body === 'string' ? turn.body : JSON.stringify(turn.body))
  }

  #judgement({ model, state, questions }: JevRequest) {
    const text = typeof state === 'string' ? state : Object.values(state as object).join('\n')
    // Where several pieces of knowledge fit the text and name the same question, the one told last
    // wins.
    const known = Object.assign(
      {},
      ...this.#knowledge.filter(({ about }) => text.includes(about)).map((it) => it.answers),
    )
    const answers = Object.entries(questions).map(([id, question]) => [
      id,
      judged(question, known[id], chanceOf(id + subjectOf(text))),
    ])
    const usage = { input_tokens: Math.ceil(text.length / 4), output_tokens: answers.length }
    return { model, answers: Object.fromEntries(answers), usage }
  }
}

/** As sure as the service usually is. */
const CONFIDENCE = 0.94

function judged(question: JevQuestion, known: string | number | undefined, chance: number): JevAnswer {
  // With nothing known, about one question in five gets a yes. A known 0 is kept, since `??`
  // passes over only null and undefined.
  if (question.type === 'noul') return { type: 'noul', noul: Number(known ?? (chance < 0.2 ? 0.97 : 0.03)) }
  const options = Object.keys(question.criteria)
  // `chance` stays below 1, so the index never leaves the list: 0.5 with three options gives 1,
  // the second one.
  const chosen = String(known ?? options[Math.floor(chance * options.length)])
  // The others share what is left: with three options the chosen one has 0.94 and each other about
  // 0.03.
  const rest = (1 - CONFIDENCE) / (options.length - 1)
  const probabilities = Object.fromEntries(options.map((option) => [option, option === chosen ? CONFIDENCE : rest]))
  if (question.type === 'choice') return { type: 'choice', choice: chosen, probabilities, confidence: CONFIDENCE }
  // The mean of the levels, weighted by probability, so it is rarely a whole number: for levels 1
  // to 3 with 3 chosen, 0.03 + 0.06 + 2.82 = 2.91. The level names have to be numbers.
  const score = options.reduce((sum, level) => sum + Number(level) * probabilities[level], 0)
  return {
    type: 'score',
    score,
    probabilities,
    confidence: CONFIDENCE,
    legend: Object.fromEntries(Object.entries(question.criteria)),
  }
}
