import path from 'node:path'
import { findBrowser } from '@tolvane/desktop/browser.ts'
import { chromium, type Page } from 'playwright-core'
import { build, type Rolldown } from 'vite'
import { WAIT_LIMIT_MS } from './time-limits.ts'

const TYPES: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.svg': 'image/svg+xml',
}

/**
 * The page whose `index.html` lies in the folder, in a real browser but without the application. It gets only what was
 * built for it. `page.context().browser()?.close()` ends it.
 */
export async function openPage(folder: string): Promise<Page> {
  const built = await build({ root: folder, logLevel: 'warn', build: { write: false } })
  const { output } = built as Rolldown.RolldownOutput // one page, not watched
  const files = new Map(output.map((file) => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source]))
  const browser = await chromium.launch({ executablePath: findBrowser() ?? '', timeout: WAIT_LIMIT_MS })
  const page = await browser.newPage()
  page.setDefaultTimeout(WAIT_LIMIT_MS)
  await page.route('**', (route) => {
    const { pathname } = new URL(route.request().url())
    const body = files.get(pathname)
    if (body === undefined) return route.fulfill({ status: 404 })
    return route.fulfill({ body: Buffer.from(body), contentType: TYPES[path.extname(pathname)] })
  })
  await page.goto('https://page/index.html')
  return page
}
