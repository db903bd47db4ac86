/** How long a change in the mailbox can be undone: the notice offers it, and the background process accepts it. */
export const UNDO_SECONDS = 10
