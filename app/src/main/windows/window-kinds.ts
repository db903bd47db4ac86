import type { WindowKind } from '@tolvane/desktop/desktop.ts'
import { APP_NAME } from '#shared/product.ts'

export const MAIN_WINDOW: WindowKind = {
  name: 'main',
  title: APP_NAME,
  size: { width: 1440, height: 900 },
  leastSize: { width: 760, height: 640 },
}

/** Every kind that the application opens. */
export const WINDOW_KINDS: readonly WindowKind[] = [MAIN_WINDOW]
