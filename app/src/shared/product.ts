/** Fixes the name of the per-user data folder, so it is set before anything asks for a path. */
export const APP_NAME = 'TolvaneMail'

/** The product's former name. The data of an older install may still lie in the folder beside ours. */
export const PREVIOUS_APP_NAME = 'Harlune'

export const DB_FILE = 'tolvanemail.db'
export const PREVIOUS_DB_FILE = 'harlune.db'
