/** One part of a plain-text mail as the reader draws it. `footer` marks the small print at the end of bulk mail. */
export type MessageBlock = (
  | { readonly kind: 'text' | 'quote' | 'heading'; readonly text: string }
  /** A button: its label and where it leads. */
  | { readonly kind: 'action'; readonly text: string; readonly href: string }
  | { readonly kind: 'fields'; readonly fields: readonly MessageField[] }
  | { readonly kind: 'list'; readonly items: readonly string[] }
  /** Links side by side, like a navigation bar. */
  | { readonly kind: 'links'; readonly links: readonly MessageLink[] }
  | { readonly kind: 'rule' }
) & { readonly footer?: true }

export interface MessageField {
  readonly label: string
  readonly value: string
}

export interface MessageLink {
  readonly text: string
  readonly href: string
}
