import type { ComposeModeView } from '#shared/views/compose.ts'

export const MODE_WORD: Readonly<Record<ComposeModeView, string>> = {
  new: 'message',
  reply: 'reply',
  reply_all: 'reply all',
  forward: 'forward',
  nudge: 'nudge',
}

/** The composer's heading. */
export function composerTitle(mode: ComposeModeView): string {
  return mode === 'new' ? 'New message' : MODE_WORD[mode]
}
