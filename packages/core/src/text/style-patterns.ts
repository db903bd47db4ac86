/**
 * Declarations by which senders hide an element with all that is in it: preheaders, tracking words. Any opacity that
 * begins with 0 counts, faint text included, but not that of a background or a border (`--tw-bg-opacity`).
 */
export const HIDDEN_STYLE =
  /display\s*:\s*none|visibility\s*:\s*hidden|(?<!-)opacity\s*:\s*0(?!\d)|max-height\s*:\s*0(?![\d.]*[1-9])/i

/** Hides an element from Outlook alone. Only preheaders have it to be hidden from everybody. */
export const HIDDEN_FROM_OUTLOOK = /mso-hide\s*:\s*all/i

/** What buttons are made of. Senders draw them for Outlook in a way of its own, and everybody else needs the link. */
export const BUTTON_PARTS: ReadonlySet<string> = new Set(['a', 'table', 'tr', 'td', 'th'])

/**
 * A font size of zero hides text, but neither images nor text that has a size of its own again. Page builders set it on
 * every wrapper, to close the gaps between columns: taken for hidden, the whole mail would be gone.
 */
export const NO_FONT_SIZE = /font-size\s*:\s*0(?![\d.]*[1-9])/i
export const FONT_SIZE = /font(?:-size)?\s*:(?!\s*0(?![\d.]*[1-9]))/i

/** Puts an inline element on lines of its own. Figures and their labels are often spans below one another. */
export const OWN_LINE = /display\s*:\s*block/i

/** Strikes out what it holds. So does `<s>`, but many mail programs write this. */
export const STRUCK = /text-decoration(?:-line)?\s*:[^;:"]*line-through/i
