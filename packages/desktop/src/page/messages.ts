/** What the world of the bridge tells the background process. The page itself can't send any of these. */
export type FromWindow =
  /** What the page calls stands on two more lines. `files` finds the files that came with it; it is 0 without any. */
  | { readonly kind: 'call'; readonly files: number }
  | { readonly kind: 'focus'; readonly hasFocus: boolean }
  | { readonly kind: 'resized' }
  | { readonly kind: 'close' }
  | { readonly kind: 'link'; readonly url: string }
  | { readonly kind: 'menu'; readonly item: number }
  | { readonly kind: 'edit'; readonly command: EditCommand }

/** How the world of the bridge tells it. `call` is what the page itself says. */
export type Tell = (message: FromWindow, call?: string) => void

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll'

/** The second line of a call; the arguments are the third. Only a request has an id, and is answered. */
export interface CallHead {
  readonly id: number | null
  readonly channel: string
}

export interface Answer {
  readonly value: unknown
  /** The whole text of the failure, or null. */
  readonly failure: string | null
}

/** What the background process finds in the world of the bridge. */
export interface WindowScript {
  /** Whether the background process wants to be asked when the window is about to close. */
  askBeforeClosing(asks: boolean): void
  setHash(hash: string): void
  /** `what` is "answer 12" or "push some-channel". */
  deliver(what: string, text: string): void
  takeFiles(id: number): readonly File[]
  chooseFiles(accept: string, multiple: boolean): Promise<readonly File[]>
  /** What the user types, or null. */
  ask(question: string, proposal: string): string | null
  agrees(question: string): boolean
}

/** The application's menu, ready to be drawn. */
export interface PageMenu {
  readonly groups: readonly PageMenuGroup[]
  /** Which item a key such as "Ctrl+Shift+R" stands for. */
  readonly keys: Readonly<Record<string, number>>
}

export interface PageMenuGroup {
  /** "&" stands before the letter that opens the group. */
  readonly label: string
  readonly items: readonly PageMenuItem[]
}

export type PageMenuItem =
  | { readonly kind: 'separator' }
  | { readonly kind: 'command'; readonly id: number; readonly label: string; readonly keys: string }
