import { makeBridge } from '@tolvane/app/preload/make-bridge.ts'
import type { PushPayloads, TolvaneBridge, TolvaneCalls } from '@tolvane/app/shared/bridge.ts'
import { CHANNEL } from '@tolvane/app/shared/channels.ts'

/** What a screen's test says in the place of the background process. A failure is thrown, as a handler does it. */
export type Answers = {
  [Name in keyof TolvaneCalls]?: (
    ...args: Parameters<TolvaneCalls[Name]>
  ) => ReturnType<TolvaneCalls[Name]> | Awaited<ReturnType<TolvaneCalls[Name]>>
}

/** A call that waits until the test answers it or lets it fail. */
export interface HeldCall<Name extends keyof TolvaneCalls> {
  readonly args: Parameters<TolvaneCalls[Name]>
  answer(value: Awaited<ReturnType<TolvaneCalls[Name]>>): void
  fail(sentence: string): void
}

/**
 * The window's bridge without a background process:
 *
 *     const fake = new FakeBridge({ taskCounts: () => counts, completeTask: () => 'a1' })
 *     render(<TaskScreen bridge={fake.tolvane} />)
 *     expect(fake.calls('completeTask')).toEqual([['t1']])
 *
 * A call that the test has no answer for throws at once.
 */
export class FakeBridge {
  readonly tolvane: TolvaneBridge
  /** A test may change them at any time. */
  readonly answers: Answers
  readonly #calls: { readonly channel: string; readonly args: readonly unknown[] }[] = []
  readonly #subscriptions = new Set<Subscription>()

  constructor(answers: Answers = {}) {
    this.answers = answers
    this.tolvane = Object.freeze(
      makeBridge({
        request: (channel, args, files) => this.#answer(channel, files ? [...args, files] : args),
        notify: (channel, args) => void this.#calls.push({ channel, args }),
        subscribe: (channel, listener) => this.#subscribe({ channel, listener }),
      }),
    )
  }

  /** The arguments of each call of this name, the oldest first. */
  calls<Name extends keyof TolvaneCalls>(name: Name): Parameters<TolvaneCalls[Name]>[] {
    const made = this.#calls.filter(({ channel }) => channel === CHANNEL[name])
    return made.map(({ args }) => args as Parameters<TolvaneCalls[Name]>)
  }

  /** Lets the calls of this name wait from now on. Each comes into the list that this gives. */
  hold<Name extends keyof TolvaneCalls>(name: Name): readonly HeldCall<Name>[] {
    const held: HeldCall<Name>[] = []
    const wait = (...args: Parameters<TolvaneCalls[Name]>) =>
      new Promise((resolve, reject) => {
        held.push({ args, answer: resolve, fail: (sentence) => reject(new Error(sentence)) })
      })
    this.answers[name] = wait as Answers[Name]
    return held
  }

  /** What the background process sends to the window unasked. */
  push<Name extends keyof PushPayloads>(name: Name, payload: PushPayloads[Name]): void {
    const subscriptions = [...this.#subscriptions].filter(({ channel }) => channel === CHANNEL[name])
    for (const { listener } of subscriptions) listener(structuredClone(payload))
  }

  #answer(channel: string, args: readonly unknown[]): Promise<unknown> {
    structuredClone(args) // throws for what can't cross, such as an event that a button passed on
    this.#calls.push({ channel, args })
    const name = NAMES.get(channel)
    const answer = this.answers[name as keyof TolvaneCalls] as ((...args: readonly unknown[]) => unknown) | undefined
    if (!answer) throw new Error(`This test has no answer for the call "${name}".`)
    return Promise.try(answer, ...args).then(structuredClone<unknown>, (error) => {
      throw new Error(`Error invoking remote method '${channel}': ${error}`)
    })
  }

  #subscribe(subscription: Subscription): () => void {
    this.#subscriptions.add(subscription)
    return () => void this.#subscriptions.delete(subscription)
  }
}

interface Subscription {
  readonly channel: string
  readonly listener: (payload: unknown) => void
}

const NAMES = new Map<string, string>(Object.entries(CHANNEL).map(([name, channel]) => [channel, name]))
