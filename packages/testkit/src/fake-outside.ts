import type { Outside } from '@tolvane/app/main/outside.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { FakeClock } from './fake-clock.ts'
import { HurriedClock } from './hurried-clock.ts'

/**
 * All that surrounds the application, around that desktop. No service can be reached and no time passes, until a test says
 * otherwise: `startApp({ ...fakeOutside(desktop), fetch: gmail.fetch })`. Only requests never have to wait.
 */
export function fakeOutside<D extends Desktop>(desktop: D) {
  const fetch = async () => {
    throw new TypeError('fetch failed')
  }
  return { desktop, fetch, clock: new FakeClock(), requestClock: new HurriedClock() } satisfies Outside
}
