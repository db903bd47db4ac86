/*
 * Starts the real application in a child process and reports to the parent when its window was
 * drawn, when a first bridge call was answered and how long such a call takes. After the report it
 * keeps running, so that the parent can still look at its memory, and exits at the first message
 * it gets.
 */
import { openOutside } from '../app/src/main/outside.ts'
import { startApp } from '../app/src/main/start.ts'

export interface Report {
  readonly drawnAt: number
  readonly answeredAt: number
  readonly callMs: number
}

/** The application itself, which tells the bench when it got how far. Nobody ever answers it over the network. */
const outside = openOutside()
const { lifecycle, windows } = outside.desktop
await startApp({ ...outside, fetch: () => new Promise(() => {}) })
const [window] = windows.all()
if (!window) throw new Error('No window was opened.')
await window.loaded
await window.page.evaluate('tolvane.appInfo().catch(() => {})')
const answeredAt = Date.now()

/**
 * The first paint may be over by now, and buffered entries deliver it all the same. Adding
 * timeOrigin makes it a time since the epoch, comparable with Date.now() in the parent.
 */
const drawnAt = await window.page.evaluate(`new Promise((resolve) => {
  const drawn = ({ startTime }) => resolve(performance.timeOrigin + startTime)
  new PerformanceObserver((list) => list.getEntriesByName('first-contentful-paint').forEach(drawn))
    .observe({ type: 'paint', buffered: true })
})`)
const callMs = await window.page.evaluate(`(async () => {
  const start = performance.now()
  for (let call = 0; call < 500; call++) await tolvane.appInfo().catch(() => {})
  return (performance.now() - start) / 500
})()`)
process.send?.({ drawnAt: Number(drawnAt), answeredAt, callMs: Number(callMs) } satisfies Report)
process.once('message', () => lifecycle.exit(0))
