import type { Protocol } from 'devtools-protocol'
import type { Engine } from '../engine/engine.ts'
import { ORIGIN, PAGE, pageFile } from './page-files.ts'

interface AskingWindow {
  /** Settles when all is in place that must be there before the page. */
  readonly ready: Promise<unknown>
}

/** Whatever a page asks of the network ends here. `window` is the one whose own page asks; a frame in it has none. */
export async function answerRequest(
  { requestId, request, resourceType }: Protocol.Fetch.RequestPausedEvent,
  engine: Engine,
  pages: string,
  window: AskingWindow | null,
): Promise<void> {
  const { origin, pathname } = new URL(request.url)
  const isDocument = resourceType === 'Document'
  if (origin !== ORIGIN || (isDocument && (!window || pathname !== PAGE))) {
    // Any other reason would replace the page by one that tells of the error.
    engine.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }).catch(() => {})
    return
  }
  if (isDocument) await window?.ready // a page that came earlier would miss the bridge
  const file = await pageFile(pages, pathname)
  const headers = Object.entries(file?.headers ?? {}).map(([name, value]) => ({ name, value }))
  const response = { responseCode: file ? 200 : 404, responseHeaders: headers, body: file?.body.toString('base64') }
  engine.send('Fetch.fulfillRequest', { requestId, ...response }).catch(() => {}) // its page is gone
}
