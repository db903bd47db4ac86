import { setImmediate } from 'node:timers/promises'

/** Work that would keep others waiting, and rests now and then. */
export type Steps<Result> = Generator<void, Result>

/** Lets others have their turn whenever the work rests. */
export async function inSteps<Result>(work: Steps<Result>): Promise<Result> {
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
    await setImmediate()
  }
}

export function atOnce<Result>(work: Steps<Result>): Result {
  for (;;) {
    const { done, value } = work.next()
    if (done) return value
  }
}
