/*
 * Puts the Jev status into one line: a label, and a note on the fallback where a chosen stage
 * cannot use Jev.
 */
import type { JevStatus } from '#shared/jev.ts'

/** How the service stands, in a line. */
export function jevStatusLine(jev: JevStatus | undefined): string {
  if (!jev) return 'Loading…'
  // With a stage on and `retryAt` set, the line reads "Temporarily unavailable · Using Codex
  // fallback when available". With both stages off there is nothing to fall back from.
  const isHeldBack = jev.suspended || jev.retryAt !== null || !jev.configured || !jev.hasAddress
  const fallback = (jev.review || jev.sort) && isHeldBack ? ' · Using Codex fallback when available' : ''
  return `${jevLabel(jev)}${fallback}`
}

/**
 * The first match wins, so the order ranks the causes: a missing key hides a suspension, for
 * example.
 */
function jevLabel({ storageError, configured, suspended, retryAt, verified }: JevStatus): string {
  if (storageError) return 'Credential storage needs attention'
  if (!configured) return 'Not configured'
  if (suspended) return 'Key needs attention'
  if (retryAt !== null) return 'Temporarily unavailable'
  return verified ? 'Verified' : 'Configured · not yet verified'
}
