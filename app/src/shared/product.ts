/** It fixes the per-user folder, and on macOS and Linux what the system's secret storage seals for. */
export const APP_NAME = 'TolvaneMail'
export const DB_FILE = 'tolvanemail.db'

/** The former product, whose data may still lie beside ours. */
export const PREVIOUS_APP_NAME = 'Harlune'
export const PREVIOUS_DB_FILE = 'harlune.db'
