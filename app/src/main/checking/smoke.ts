/*
 * Walks the window through a list of views, judges each by a report read from the page, and turns
 * the verdicts into log lines and one exit code. A failed view doesn't stop the run, so the
 * summary can name them all.
 */
import { setTimeout as pause } from 'node:timers/promises'
import type { AppWindow } from '@tolvane/desktop/desktop.ts'
import { READ_VIEW, type ViewReport } from './page-scripts.ts'

/** Shows one view after the other, prints what each has drawn, and ends the process: with 0 when all have. */
export async function smokeTest(
  window: AppWindow,
  views: readonly string[],
  exit: (code: number) => void,
): Promise<void> {
  const failed: string[] = []
  for (const view of views) {
    await window.setHash(view)
    // A fixed time for the view to draw; a view that takes longer is judged by what it has by
    // then.
    await pause(700)
    const report = (await window.page.evaluate(READ_VIEW)) as ViewReport // our own script gives nothing else
    if (!hasRendered(report)) failed.push(view)
    console.log(reportLine(view, report))
  }
  if (failed.length === 0) console.log(`[smoke] all ${views.length} views rendered`)
  else console.log(`[smoke] ${failed.length} of ${views.length} did not render: ${failed.join(', ')}`)
  exit(failed.length === 0 ? 0 : 1)
}

function hasRendered({ mounted, chrome, heading, chars }: ViewReport): boolean {
  return mounted && chrome && chars > 40 && heading !== ''
}

function reportLine(view: string, report: ViewReport): string {
  const { mounted, chrome, heading, chars } = report
  const verdict = hasRendered(report) ? 'ok  ' : 'FAIL'
  const details = `mounted=${mounted} chrome=${chrome} chars=${chars} h1=${JSON.stringify(heading)}`
  // Pads short names to nine characters to align the columns; a longer name is not cut.
  return `[smoke] ${verdict} ${view.padEnd(9)} ${details}`
}
