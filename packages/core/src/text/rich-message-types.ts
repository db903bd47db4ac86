import type { Numbering } from './list-numbers.ts'

/** What is kept of a sender's HTML: text, web links and images of the mail itself. Nothing in it can run or be fetched. */
export interface RichMessageBody {
  readonly version: 1
  readonly blocks: readonly RichMessageBlock[]
}

/** The compiler names all who must know a new kind, except `isBlock` in `rich-message-stored.ts` and `allSpans`. */
export type RichMessageBlock =
  | { readonly kind: 'paragraph'; readonly spans: readonly RichMessageSpan[] }
  | { readonly kind: 'heading'; readonly level: 1 | 2 | 3; readonly spans: readonly RichMessageSpan[] }
  | RichMessageList
  | { readonly kind: 'table'; readonly rows: readonly RichMessageRow[] }
  | { readonly kind: 'quote' | 'signature'; readonly blocks: readonly RichMessageBlock[] }
  | { readonly kind: 'rule' }

export interface RichMessageList {
  readonly kind: 'list'
  readonly ordered: boolean
  readonly items: readonly (readonly RichMessageSpan[])[]
  /** The first item's number, where that isn't 1. */
  readonly start?: number
  readonly numbering?: Numbering
}

export interface RichMessageRow {
  readonly cells: readonly RichMessageCell[]
}

export interface RichMessageCell {
  readonly header: boolean
  readonly spans: readonly RichMessageSpan[]
  /** How many it spans, where that is more than one. */
  readonly columns?: number
  readonly rows?: number
}

interface Stress {
  readonly bold?: true
  readonly italic?: true
  /** The sender has taken it back: a former price, say. */
  readonly struck?: true
}

export type RichMessageSpan =
  | ({ readonly kind: 'text'; readonly text: string } & Stress)
  | ({ readonly kind: 'link'; readonly text: string; readonly href: string } & Stress)
  | RichMessageImage

export interface RichMessageImage {
  readonly kind: 'image'
  readonly alt: string
  /** The mail's own part that holds the image, until `src` carries its bytes. */
  readonly contentId?: string
  /** A data URL, never an address. */
  readonly src?: string
  /** The web page that a click on the image opens. */
  readonly href?: string
}
