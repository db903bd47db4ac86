import type { Clock } from '@tolvane/core/clock.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { PageControl } from '@tolvane/desktop/desktop.ts'
import {
  click,
  type ElementPath,
  pressEnter,
  READ_PAGE,
  type RendererSnapshot,
  rightClick,
  setValue,
} from './page-scripts.ts'

const WAIT_LIMIT_MS = 15_000
const LOOK_AGAIN_MS = 80
/** For a window that hangs. One that is only slow has long answered by then. */
const ANSWER_LIMIT_MS = 60_000

/** The main window's page as the journey uses it: it looks, it presses, and it waits for what must come. */
export class JourneyPage {
  readonly #page: PageControl
  readonly #clock: Clock
  /** What the journey waits for, or has seen last. */
  #step = ''

  constructor(page: PageControl, clock: Clock) {
    this.#page = page
    this.#clock = clock
  }

  /** Waits until the page has loaded, for the first time or again. */
  async load(label: string, loaded: Promise<void>): Promise<void> {
    this.#step = label
    await this.#answered(loaded)
  }

  async evaluate(expression: string): Promise<unknown> {
    try {
      return await this.#answered(this.#page.evaluate(expression))
    } catch (error) {
      throw new Error(`Renderer step failed: ${failureText(error)}`, { cause: error })
    }
  }

  async snapshot(): Promise<RendererSnapshot> {
    return (await this.evaluate(READ_PAGE)) as RendererSnapshot // our own script gives nothing else
  }

  /** Looks until it is there. The condition may ask the page for more. */
  async waitFor(label: string, isThere: (snapshot: RendererSnapshot) => boolean | Promise<boolean>): Promise<void> {
    this.#step = label
    const end = this.#clock.now().getTime() + WAIT_LIMIT_MS
    for (;;) {
      const isLastLook = this.#clock.now().getTime() >= end // a machine that stood still until now gets one more
      const snapshot = await this.snapshot()
      if (await isThere(snapshot)) return
      if (isLastLook) throw new Error(`${label} timed out at ${snapshot.hash}: ${snapshot.text.slice(0, 700)}`)
      await new Promise<void>((resolve) => this.#clock.after(LOOK_AGAIN_MS, resolve))
    }
  }

  clickSidebar(item: string): Promise<void> {
    return this.click([[`.app-sidebar [data-item="${item}"]`]], `Sidebar row ${item} is missing.`)
  }

  setInput(selector: string, value: string): Promise<void> {
    return this.#act(setValue([[selector]], value), `Input is missing: ${selector}`)
  }

  click(element: ElementPath, missing: string): Promise<void> {
    return this.#act(click(element), missing)
  }

  rightClick(element: ElementPath, missing: string): Promise<void> {
    return this.#act(rightClick(element), missing)
  }

  pressEnter(element: ElementPath, missing: string): Promise<void> {
    return this.#act(pressEnter(element), missing)
  }

  async #answered<Answer>(answer: Promise<Answer>): Promise<Answer> {
    const silence = Promise.withResolvers<never>()
    const giveUp = () => silence.reject(new Error(`The window has not answered for a minute at "${this.#step}".`))
    // In two halves: a machine that stood still through one has yet to read the answer.
    let cancel = this.#clock.after(ANSWER_LIMIT_MS / 2, () => {
      cancel = this.#clock.after(ANSWER_LIMIT_MS / 2, giveUp)
    })
    return Promise.race([answer, silence.promise]).finally(() => cancel())
  }

  async #act(script: string, missing: string): Promise<void> {
    if (!(await this.evaluate(script))) throw new Error(missing)
  }
}
