import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { ComposeAttachmentView } from '#shared/views/compose.ts'

/** Who doesn't see a file that was just attached attaches it again. The focus stays where it is. */
export function useNewFilesInView(
  list: RefObject<HTMLUListElement | null>,
  files: readonly ComposeAttachmentView[],
): void {
  const known = useRef(files)
  useLayoutEffect(() => {
    const knownIds = new Set(known.current.map(({ id }) => id))
    known.current = files
    const firstNew = list.current?.children[files.findIndex(({ id }) => !knownIds.has(id))]
    const draft = list.current?.closest('.composer__draft')
    if (!firstNew || !draft) return
    draft.scrollTop = draft.scrollHeight // so a forward's box below them stays under the pointer
    firstNew.scrollIntoView({ block: 'nearest' }) // comes first, where there is no room for all
  }, [list, files])
}
