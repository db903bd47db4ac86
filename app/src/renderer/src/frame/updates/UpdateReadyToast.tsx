/*
 * Compares each update state with the one before it and shows a notice when a download has just
 * become ready. One effect decides whether the toast is visible, a second one runs the countdown
 * while it is visible and not paused. Pointer and focus only set the pause, and ending it starts
 * the countdown from the beginning.
 */
import { type FocusEvent, useEffect, useRef, useState } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { Button } from '../../components/Button.tsx'
import './UpdateReadyToast.css'

export interface UpdateReadyToastProps {
  readonly update: UpdateState | undefined
  /** The user is looking at the update's details already. */
  readonly detailsOpen: boolean
  readonly onView: () => void
}

const SHOWN_MS = 9000

/** Says once that a download has finished, and goes by itself unless the user is at it. */
export function UpdateReadyToast({ update, detailsOpen, onView }: UpdateReadyToastProps) {
  const toast = useRef<HTMLElement>(null)
  // Undefined on the first run, so a state that is `ready` from the start never counts as just
  // finished.
  const before = useRef<UpdateState>(undefined)
  // Where the focus was before it entered the toast, for `dismiss` to give it back.
  const cameFrom = useRef<Element>(null)
  const [version, setVersion] = useState('')
  const [isVisible, setVisible] = useState(false)
  const [isPaused, setPaused] = useState(false)

  useEffect(() => {
    // Read before it is overwritten. When only `detailsOpen` changes, both are the same state, so
    // closing the details does not tell the news again.
    const last = before.current
    before.current = update
    if (hasJustFinished(last, update) && !detailsOpen) {
      setVersion(update.version)
      // A pause can be left over from an earlier showing, and with it the countdown would not
      // start.
      setPaused(false)
      setVisible(true)
    } else if (detailsOpen || update?.phase !== 'ready' || update.installing || update.installError) setVisible(false)
  }, [update, detailsOpen])

  useEffect(() => {
    if (!isVisible || isPaused) return
    const end = () => {
      // Leaving with the pointer ends the pause even if the focus is still inside. The countdown
      // then runs out here and turns into a pause, which lasts until the focus or the pointer
      // leaves.
      if (toast.current?.contains(document.activeElement)) setPaused(true)
      else setVisible(false)
    }
    const timer = setTimeout(end, SHOWN_MS)
    return () => clearTimeout(timer)
  }, [isVisible, isPaused])

  // Nothing is rendered before the first finished download. Later the element stays mounted,
  // hidden and inert, and keeps its last version.
  if (!version) return null
  const enter = ({ relatedTarget, currentTarget }: FocusEvent) => {
    setPaused(true)
    // Moving between the two buttons must not replace the place outside, and `relatedTarget` is
    // null when the focus comes from no element of the page.
    if (relatedTarget && !currentTarget.contains(relatedTarget)) cameFrom.current = relatedTarget
  }
  const dismiss = () => {
    setVisible(false)
    if (cameFrom.current instanceof HTMLElement) cameFrom.current.focus()
  }
  return (
    <aside
      ref={toast}
      className="update-toast"
      aria-label="Update notification"
      data-visible={isVisible}
      aria-hidden={!isVisible}
      inert={!isVisible}
      onPointerEnter={() => setPaused(true)}
      onPointerLeave={() => setPaused(false)}
      onFocus={enter}
      onBlur={({ relatedTarget, currentTarget }) => setPaused(currentTarget.contains(relatedTarget))}
    >
      <span className="update-toast__mark" aria-hidden="true">
        ✓
      </span>
      <div className="update-toast__text" role="status">
        <strong>Update ready</strong>
        <span>TolvaneMail {version} is ready to install.</span>
      </div>
      <Button
        onClick={() => {
          setVisible(false)
          onView()
        }}
      >
        View update
      </Button>
      <button type="button" className="update-toast__close" aria-label="Dismiss update notification" onClick={dismiss}>
        ×
      </button>
    </aside>
  )
}

type Ready = Extract<UpdateState, { phase: 'ready' }>

/** A download that was ready before this window looked is no news. */
function hasJustFinished(last: UpdateState | undefined, now: UpdateState | undefined): now is Ready {
  // The versions must match: 0.2.9 downloading followed by 0.3.0 ready is not a download that was
  // seen to finish.
  return last?.phase === 'downloading' && now?.phase === 'ready' && now.version === last.version
}
