/**
 * Declarations by which senders hide an element with all that is in it: preheaders, tracking words. Any opacity that
 * begins with 0 counts, faint text included.
 */
export const HIDDEN_STYLE =
  /display\s*:\s*none|visibility\s*:\s*hidden|opacity\s*:\s*0(?!\d)|max-height\s*:\s*0(?![\d.]*[1-9])/i

/**
 * Hides an element from Outlook alone. Preheaders have it, and so do the links of buttons that the sender draws for
 * Outlook in a way of its own: everybody else needs the link.
 */
export const HIDDEN_FROM_OUTLOOK = /mso-hide\s*:\s*all/i

/**
 * A font size of zero hides text, but neither images nor text that has a size of its own again. Page builders set it on
 * every wrapper, to close the gaps between columns: taken for hidden, the whole mail would be gone.
 */
export const NO_FONT_SIZE = /font-size\s*:\s*0(?![\d.]*[1-9])/i
export const FONT_SIZE = /font(?:-size)?\s*:(?!\s*0(?![\d.]*[1-9]))/i
