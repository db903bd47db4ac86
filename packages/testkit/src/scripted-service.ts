import { HurriedClock } from './hurried-clock.ts'

/** For a client of a service that gives these answers in turn. Shows its requests and its waits between them. */
export function scriptedService(answers: readonly Response[]) {
  const requests: { readonly url: string; readonly init: RequestInit }[] = []
  const clock = new HurriedClock()
  const fetch = async (url: string | URL | Request, init: RequestInit = {}): Promise<Response> => {
    const answer = answers[requests.length]
    requests.push({ url: String(url), init })
    if (!answer) throw new Error(`No answer was written for request ${requests.length}, ${url}.`)
    return answer
  }
  return { requests, waits: clock.waits, fetch, clock }
}
