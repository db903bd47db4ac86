import { failureText } from '@tolvane/core/failure-text.ts'
import type { Lifecycle } from '@tolvane/desktop/desktop.ts'
import { APP_NAME } from '#shared/product.ts'

/** Tells the user why there is no application, and ends the process. */
export function endWithError(lifecycle: Lifecycle, error: unknown, what = '[start] failed:'): void {
  console.error(what, error)
  lifecycle.errorBox(`${APP_NAME} cannot start`, failureText(error))
  lifecycle.exit(1)
}
