import path from 'node:path'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { LogFile } from './log-file.ts'
import { redact } from './redact.ts'

const LEVELS = { debug: 'LOG', log: 'LOG', warn: 'WARN', error: 'ERROR' } as const

let started = false

/** It need not exist yet. */
export function logFilePath(desktop: Pick<Desktop, 'path'>): string {
  return path.join(desktop.path('logs'), 'tolvanemail.log')
}

/**
 * From now on every line of the console also goes to the log file, without secrets, and those of `console.debug` go
 * there alone. A failure that nobody handled is logged and does not end the process. Log counts, ids and states, never
 * what a mail says.
 */
export function startLogging(desktop: Pick<Desktop, 'path'>): void {
  if (started) return
  started = true
  const file = logFilePath(desktop)
  const log = new LogFile(file)
  for (const kind of ['debug', 'log', 'warn', 'error'] as const) {
    const toTerminal = console[kind]
    console[kind] = (...values: unknown[]) => {
      if (kind !== 'debug') toTerminal(...values)
      log.append(`${new Date().toISOString()} ${LEVELS[kind]} ${values.map(rendered).join(' ')}\n`)
    }
  }
  // Once its terminal is closed, each line fails there. Unheard, that failure would be logged, and fail, without end.
  for (const terminal of [process.stdout, process.stderr]) terminal.on('error', () => {})
  process.on('unhandledRejection', (reason) => console.error('[fatal] unhandled rejection:', reason))
  process.on('uncaughtException', (error) => console.error('[fatal] uncaught exception:', error))
  console.log(`[log] writing to ${file}`)
}

function rendered(value: unknown): string {
  try {
    return redact(plainText(value))
  } catch {
    return `[${typeof value}]` // it refers to itself, or a property of it throws
  }
}

function plainText(value: unknown): string {
  if (typeof value === 'string') return value
  if (value instanceof Error) return `${value.name}: ${value.message}\n${value.stack ?? ''}`
  return JSON.stringify(value) ?? String(value)
}
