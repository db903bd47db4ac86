import { useKeptText } from '../../window/kept-text.ts'

const SEEN_KEY = 'tolvane.sidebar.drag-hint-seen'

/** Shows how rows are moved, until the user has moved one or closed the hint. */
export function useDragHint(): { readonly isShown: boolean; readonly dismiss: () => void } {
  const [seen, keepSeen] = useKeptText(SEEN_KEY)
  const isShown = seen !== 'true'
  const dismiss = () => {
    if (isShown) keepSeen('true')
  }
  return { isShown, dismiss }
}
