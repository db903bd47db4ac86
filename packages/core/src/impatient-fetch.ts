import { NoAnswerError } from './mail-errors.ts'

export interface Impatience {
  readonly fetch?: typeof globalThis.fetch
  /** How long the other side may say nothing. What is sent to it takes its own time. */
  readonly silenceMs?: number
}

const SILENCE_MS = 45_000
/** The slowest connection on which a large file still gets through. */
const BYTES_A_MS = 16

/** One request. It fails once the other side has been silent for too long, however much it may have to say. */
export async function impatientFetch(
  url: string,
  init: RequestInit & { readonly body?: string | Blob },
  { fetch = globalThis.fetch, silenceMs = SILENCE_MS }: Impatience = {},
): Promise<Response> {
  const silence = new AbortController()
  const end = () => silence.abort(new NoAnswerError('The connection gave no answer. Try again.'))
  let timer = setTimeout(end, silenceMs + sizeOf(init.body) / BYTES_A_MS)
  try {
    // Following a redirect could repeat a write.
    const response = await fetch(url, { ...init, redirect: 'manual', signal: silence.signal })
    const chunks: Uint8Array<ArrayBuffer>[] = []
    for await (const chunk of response.body ?? []) {
      chunks.push(chunk as Uint8Array<ArrayBuffer>)
      clearTimeout(timer)
      timer = setTimeout(end, silenceMs)
    }
    const { status, statusText, headers } = response
    return new Response(chunks.length > 0 ? new Blob(chunks) : null, { status, statusText, headers })
  } finally {
    clearTimeout(timer)
  }
}

function sizeOf(body: string | Blob | undefined): number {
  return body instanceof Blob ? body.size : (body?.length ?? 0)
}
