/** Whoever builds one of these turns it on and deletes it here. */

/** While it is false, a window opens on the mail, and Setup ends there. */
export const HAS_TRIAGE: boolean = false
