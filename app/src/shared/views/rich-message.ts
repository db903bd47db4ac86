/**
 * The safe body of a message: text, web links and images of the mail itself. Nothing in it can run or be fetched. It is
 * the store's `RichMessageBody` field for field, written out again because screens know no store.
 */
export interface RichMessageBodyView {
  readonly version: 1
  readonly blocks: readonly RichMessageBlockView[]
}

export type RichMessageBlockView =
  | { readonly kind: 'paragraph'; readonly spans: readonly RichMessageSpanView[] }
  | { readonly kind: 'heading'; readonly level: 1 | 2 | 3; readonly spans: readonly RichMessageSpanView[] }
  | {
      readonly kind: 'list'
      readonly ordered: boolean
      readonly items: readonly (readonly RichMessageSpanView[])[]
      /** The first item's number, where that isn't 1. */
      readonly start?: number
      /** Letters or Roman numerals in place of numbers, as HTML names them. */
      readonly numbering?: 'a' | 'A' | 'i' | 'I'
    }
  | { readonly kind: 'table'; readonly rows: readonly { readonly cells: readonly RichMessageCellView[] }[] }
  | { readonly kind: 'quote' | 'signature'; readonly blocks: readonly RichMessageBlockView[] }
  | { readonly kind: 'rule' }

export interface RichMessageCellView {
  readonly header: boolean
  readonly spans: readonly RichMessageSpanView[]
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

export type RichMessageSpanView =
  | ({ readonly kind: 'text'; readonly text: string } & Stress)
  | ({ readonly kind: 'link'; readonly text: string; readonly href: string } & Stress)
  | RichMessageImageView

export interface RichMessageImageView {
  readonly kind: 'image'
  readonly alt: string
  /** The inline part it names, when that part's bytes are not there. */
  readonly contentId?: string
  /** A data URL, never an address. */
  readonly src?: string
  /** The web page that a click on the image opens. */
  readonly href?: string
}
