import { ComposePopout } from './frame/ComposePopout.tsx'
import { composePopoutId } from './frame/compose-popout.ts'
import { MainWindow } from './frame/MainWindow.tsx'

/** Every window of the application shows this page. Its address says which of the two kinds it is. */
export function App() {
  const draftId = composePopoutId()
  return draftId === null ? <MainWindow /> : <ComposePopout draftId={draftId} />
}
