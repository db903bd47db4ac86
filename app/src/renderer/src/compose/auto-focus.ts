import type { ComposeModeView } from '#shared/views/compose.ts'

/** Where the caret starts in a draft that the user has just opened. A draft that only turns up never takes it. */
export function composeAutoFocus(mode: ComposeModeView): 'to' | 'body' {
  return mode === 'new' || mode === 'forward' ? 'to' : 'body'
}
