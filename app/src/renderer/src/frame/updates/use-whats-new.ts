import { useState } from 'react'
import { WHATS_NEW_SEEN_KEY } from '#shared/whats-new.ts'
import { useKeptText } from '../../window/kept-text.ts'
import { type ReleaseNotes, releaseNotesFor, shouldShowWhatsNew } from '../../window/updates/release-notes.ts'

export interface WhatsNew {
  /** To be shown now. */
  readonly notes: ReleaseNotes | undefined
  /** The user asks for them. */
  readonly open: () => void
  readonly close: () => void
}

/** The notes of the version that runs. They open by themselves, until the user has closed them once. */
export function useWhatsNew(version: string | undefined, mayAnnounce: boolean): WhatsNew {
  const [isAskedFor, setAskedFor] = useState(false)
  const [seenVersion, keepSeenVersion] = useKeptText(WHATS_NEW_SEEN_KEY)
  const isNews = mayAnnounce && shouldShowWhatsNew(version, seenVersion)
  return {
    notes: isAskedFor || isNews ? releaseNotesFor(version) : undefined,
    open: () => setAskedFor(true),
    close() {
      setAskedFor(false)
      keepSeenVersion(version ?? '')
    },
  }
}
