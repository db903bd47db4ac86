/** What is on screen is stored; it was, but more was typed meanwhile; it isn't. */
export type FlushOutcome = 'saved' | 'retry' | 'unsaved'

export interface Flush {
  /** There is a draft. */
  readonly saved: boolean
  /** Something typed is not stored. */
  readonly dirty: boolean
  /** The last save has failed. That is past when nothing is left to store. */
  readonly failed: boolean
}

export function flushOutcome({ saved, dirty, failed }: Flush): FlushOutcome {
  if (!saved || (dirty && failed)) return 'unsaved'
  return dirty ? 'retry' : 'saved'
}

export function notSavedMessage(reason: string): string {
  return reason ? `Not saved — ${reason}` : 'Not saved'
}

export const RELOADED_MESSAGE = 'This draft changed in another window and was reloaded.'

/** The background process says nothing else in these words. */
export function isRevisionConflict(refusal: string): boolean {
  return refusal.includes('another window')
}

/** It was sent or discarded, probably in another window. */
export function isNoLongerEditable(refusal: string): boolean {
  return refusal.includes('can no longer be edited')
}

/** What the user is told of a refused change, and whether the draft has to be read again, over what was typed. */
export function saveFailure(refusal: string): { readonly message: string; readonly reload: boolean } {
  if (isRevisionConflict(refusal)) return { message: RELOADED_MESSAGE, reload: true }
  return { message: refusal, reload: isNoLongerEditable(refusal) }
}
