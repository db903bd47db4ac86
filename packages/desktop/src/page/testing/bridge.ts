import { exposeBridge } from '../bridge.ts'

/** A bridge for tests. Its `on` gives the function that ends the subscription. */
exposeBridge('app', (wire) => ({
  ask: (...args: unknown[]) => wire.request('app:ask', args),
  fail: (...args: unknown[]) => wire.request('app:fail', args),
  drop: (note: string, files: Iterable<File>) => wire.request('app:drop', [note], files),
  tell: (...args: unknown[]) => wire.notify('app:tell', args),
  on: (listener: (payload: unknown) => void) => wire.subscribe('app:news', listener),
}))
