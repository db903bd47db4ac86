import type { Page } from 'playwright-core'

/** Loads the page anew. When it ends it is busy first, and the engine hears nothing of what it says at its `pagehide`. */
export async function reloadWithBusyEnd(page: Page): Promise<void> {
  await page.addInitScript(`addEventListener('pagehide', () => {
    const end = performance.now() + 1000 // twice as long as the engine waits
    while (performance.now() < end);
  })`)
  await page.reload()
}
