import { useRef, useState } from 'react'
import type { ComposeDraft } from '../draft/use-compose-draft.ts'

export interface DraftFiles {
  readonly attach: () => void
  readonly add: (files: readonly File[]) => Promise<void>
  readonly remove: (attachmentId: string) => void
  /** What the user wants while the originals are being fetched or removed, else null. */
  readonly wantedOriginals: boolean | null
  readonly includeOriginals: (include: boolean) => Promise<void>
}

/** Every change of the draft's files waits for what was typed before it. */
export function useDraftFiles({ mutate }: Pick<ComposeDraft, 'mutate'>): DraftFiles {
  const [wantedOriginals, setWantedOriginals] = useState<boolean | null>(null)
  const wishes = useRef(0)
  const { tolvane } = window
  return {
    attach: () => void mutate(({ id, revision }) => tolvane.pickComposeAttachments(id, revision)),
    add: (files) => mutate(({ id, revision }) => tolvane.addDroppedComposeAttachments(id, revision, files)),
    remove: (attachmentId) =>
      void mutate(({ id, revision }) => tolvane.removeComposeAttachment(id, attachmentId, revision)),
    wantedOriginals,
    async includeOriginals(includeOriginalAttachments) {
      const wish = ++wishes.current
      setWantedOriginals(includeOriginalAttachments)
      await mutate(({ id, revision: expectedRevision }) =>
        tolvane.saveComposeDraft({ id, expectedRevision, includeOriginalAttachments }),
      )
      if (wish === wishes.current) setWantedOriginals(null) // else the next one waits for its turn
    },
  }
}
