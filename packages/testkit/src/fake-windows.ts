/*
 * Keeps a list of open windows and which of them has the focus, with no real window behind them.
 * `FakeWindows` gives each `FakeWindow` three callbacks, through which the window passes on its
 * page's questions and reports its focus and its close. What the application pushes or types is
 * only recorded, for a test to read.
 */
import type { AppWindow, BridgeCall, PageAddress, PageControl, WindowKind, Windows } from '@tolvane/desktop/desktop.ts'

/** Windows without a page. A test asks and closes in the page's place, and sees what was pushed to it. */
export class FakeWindows implements Windows {
  readonly prepared: WindowKind[] = []
  /** What the prepared window says, or null. */
  explanation: string | null = null
  #open: FakeWindow[] = []
  #focused: FakeWindow | null = null
  #lastId = 0
  /**
   * Until `answer` sets a handler, a question fails loudly instead of giving undefined.
   */
  #answer: (call: BridgeCall) => unknown = () => {
    throw new Error('Nobody answers the windows yet.')
  }
  readonly #whenAllClosed: (() => void)[] = []
  readonly #whenFocused: (() => void)[] = []

  prepare(kind: WindowKind): void {
    this.prepared.push(kind)
  }

  explain(text: string): void {
    this.explanation = text
  }

  open(kind: WindowKind, address: PageAddress): FakeWindow {
    const window = new FakeWindow(++this.#lastId, kind, address, {
      // Looks up `#answer` at each call, so a handler set after the window was opened still serves
      // it.
      answer: (call) => this.#answer(call),
      focus: () => this.#focus(window),
      closed: () => this.#remove(window),
    })
    this.#open.push(window)
    this.#focus(window)
    return window
  }

  /**
   * `#remove` puts a new array in place of this one, so a caller can close windows while it walks
   * the list. `open` adds to the same array, so a list taken earlier can still grow.
   */
  all(): readonly FakeWindow[] {
    return this.#open
  }

  focused(): FakeWindow | null {
    return this.#focused
  }

  onFocus(listener: () => void): void {
    this.#whenFocused.push(listener)
  }

  answer(handler: (call: BridgeCall) => unknown): void {
    this.#answer = handler
  }

  onAllClosed(listener: () => void): void {
    this.#whenAllClosed.push(listener)
  }

  /** The user turns to another application. */
  blur(): void {
    this.#focused = null
  }

  #focus(window: FakeWindow): void {
    this.#focused = window
    // The listeners run even if the window already had the focus, and also for a newly opened one.
    // `blur` calls none of them.
    for (const listener of this.#whenFocused) listener()
  }

  #remove(window: FakeWindow): void {
    this.#open = this.#open.filter((other) => other !== window)
    // The focus doesn't pass to another window; after this nobody has it until a window is focused
    // or opened.
    if (this.#focused === window) this.#focused = null
    if (this.#open.length === 0) for (const listener of this.#whenAllClosed) listener()
  }
}

interface Surroundings {
  answer(call: BridgeCall): unknown
  focus(): void
  closed(): void
}

export class FakeWindow implements AppWindow {
  readonly id: number
  readonly kind: WindowKind
  readonly query: Readonly<Record<string, string>>
  readonly loaded = Promise.resolve()
  readonly closed: Promise<void>
  readonly page = new FakePage()
  readonly pushes: { readonly channel: string; readonly payload: unknown }[] = []
  hash: string
  readonly #surroundings: Surroundings
  readonly #refusals = new Set<() => boolean>()
  /**
   * Resolved only by a close that goes through. After a refused one `closed` stays pending, and so
   * does whoever awaits it, such as the quit of `FakeLifecycle`.
   */
  readonly #end = Promise.withResolvers<void>()

  constructor(id: number, kind: WindowKind, { query = {}, hash = '' }: PageAddress, surroundings: Surroundings) {
    this.id = id
    this.kind = kind
    this.query = query
    this.hash = hash
    this.closed = this.#end.promise
    this.#surroundings = surroundings
  }

  /** What the page asks over its bridge. */
  async ask(channel: string, args: readonly unknown[] = [], files: readonly string[] = []): Promise<unknown> {
    return this.#surroundings.answer({ window: this, channel, args, files })
  }

  async focus(): Promise<void> {
    this.#surroundings.focus()
  }

  async setHash(hash: string): Promise<void> {
    this.hash = hash
  }

  push(channel: string, payload: unknown): void {
    this.pushes.push({ channel, payload })
  }

  refuseClose(refusal: () => boolean): () => void {
    this.#refusals.add(refusal)
    // Gives the function that withdraws this refusal again.
    return () => void this.#refusals.delete(refusal)
  }

  /** Also what the user's own close does. */
  async close(): Promise<void> {
    // Asks a copy, so a refusal may withdraw itself while it is asked. The first that gives true
    // ends the round, and the rest aren't asked.
    if ([...this.#refusals].some((refusal) => refusal())) return
    // Comes before the promise resolves: whoever awaited `closed` finds the window gone from
    // `all()`.
    this.#surroundings.closed()
    this.#end.resolve()
  }
}

/** Takes all input and shows nothing. A test says what its expressions give. */
export class FakePage implements PageControl {
  readonly inputs: string[] = []
  answer: (expression: string) => unknown = () => undefined

  async evaluate(expression: string): Promise<unknown> {
    return this.answer(expression)
  }

  async capture(): Promise<Buffer> {
    return Buffer.from('picture')
  }

  async pressKey(key: string, modifiers: readonly string[] = []): Promise<void> {
    // `pressKey('k', ['Control', 'Shift'])` is recorded as `press Control+Shift+k`.
    this.inputs.push(`press ${[...modifiers, key].join('+')}`)
  }

  async typeText(text: string): Promise<void> {
    this.inputs.push(`type ${text}`)
  }

  async moveMouse(x: number, y: number): Promise<void> {
    this.inputs.push(`move ${x},${y}`)
  }

  async clickMouse(x: number, y: number, button = 'left'): Promise<void> {
    this.inputs.push(`${button} click ${x},${y}`)
  }

  onConsole(): void {}

  async reload(): Promise<void> {
    this.inputs.push('reload')
  }
}
