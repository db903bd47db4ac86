import type { WindowKind } from '@tolvane/desktop/desktop.ts'
import { APP_NAME } from '#shared/product.ts'

export const MAIN_WINDOW: WindowKind = {
  name: 'main',
  title: APP_NAME,
  size: { width: 1440, height: 900 },
  leastSize: { width: 760, height: 640 },
}

/** For one draft alone. */
export const COMPOSE_WINDOW: WindowKind = {
  name: 'compose',
  title: `${APP_NAME} Composer`,
  size: { width: 720, height: 760 },
  leastSize: { width: 560, height: 520 },
}

/** Every kind that the application opens. */
export const WINDOW_KINDS: readonly WindowKind[] = [MAIN_WINDOW, COMPOSE_WINDOW]
