/** Whoever builds one of these turns it on and deletes it here. */

/** While it is false, neither button nor key opens the palette. */
export const HAS_PALETTE: boolean = false

/** While it is false, a window opens on the mail, and Setup ends there. */
export const HAS_TRIAGE: boolean = false

/** While it is false, nothing offers a chat about a mail. A row's menu also needs an `openChat` to offer it. */
export const HAS_CHAT: boolean = false
