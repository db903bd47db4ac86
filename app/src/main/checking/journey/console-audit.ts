import type { ConsoleLine, PageControl } from '@tolvane/desktop/desktop.ts'

export interface StatefulSmokeConsoleAudit {
  /** Stops watching, and fails when anything was found. */
  finish(): void
  stop(): void
}

/** Watches for what a screen only complains of and goes on. Begin before the page loads. */
export function watchStatefulSmokeConsole(window: {
  readonly page: Pick<PageControl, 'onConsole'>
}): StatefulSmokeConsoleAudit {
  const findings: string[] = []
  let isWatching = true
  window.page.onConsole((line) => {
    const finding = isWatching && statefulRendererConsoleFinding(line)
    if (finding) findings.push(finding)
  })
  const stop = () => {
    isWatching = false
  }
  return {
    stop,
    finish() {
      stop()
      if (findings.length === 0) return
      throw new Error(`Stateful smoke renderer console was not clean: ${findings.join(' | ')}`)
    },
  }
}

/** A warning or an error as text, or undefined for any other line. */
export function statefulRendererConsoleFinding({ level, text, source, line }: ConsoleLine): string | undefined {
  if (level !== 'warning' && level !== 'error') return undefined
  return `${level}: ${text}${source ? ` (${source}:${line ?? '?'})` : ''}`
}
