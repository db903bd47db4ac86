/** Where a window's storage has the version whose release notes the user has closed. */
export const WHATS_NEW_SEEN_KEY = 'tolvane.whats-new.seen-version'
