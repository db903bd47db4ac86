/** Characters that the password of a backup has at least. The dialog asks for them, and the background process insists. */
export const BACKUP_PASSWORD_LENGTH = 10
