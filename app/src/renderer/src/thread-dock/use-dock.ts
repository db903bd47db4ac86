import { useState } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { refusalOfDrafter } from '../agents/ask-drafter.ts'
import type { DraftingOutcome } from '../agents/drafting-words.ts'
import { singleFlight } from '../hooks/single-flight.ts'
import { useLatest } from '../hooks/use-latest.ts'
import { useReading } from '../hooks/use-reading.ts'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import { useChangesElsewhere } from '../window/changes-elsewhere.ts'
import type { ReplyMode } from '../window/commands/active-thread.ts'
import { takeLeftDraft } from '../window/resume.ts'
import {
  type DockView,
  draftAskedFor,
  draftFolded,
  draftUnfolded,
  foldAfterSend,
  inTheirPlaces,
  REVIEW_ALL,
} from './dock-view.ts'
import { cameForward, draftAnswer } from './own-window.ts'
import { useOutsideChanges } from './use-outside-changes.ts'

export interface DockOptions {
  readonly threadId: string
  /** The message that an answer is to. Undefined while none shows: then it is the newest of the thread. */
  readonly answered: (mode: ReplyMode) => string | undefined
  /** The draft that has the focus, if one has. */
  readonly written: () => string | undefined
  /** A draft that the user has just asked for elsewhere. It opens here with the caret in it. */
  readonly openDraftId?: string
  /** Another number asks for the same draft again. */
  readonly openDraftKey?: number
  /** Something was written to the store. */
  readonly onChanged?: () => void
}

export interface Dock {
  /** Null until they have been read. */
  readonly drafts: readonly ComposeDraftView[] | null
  readonly isOpen: boolean
  readonly view: DockView
  /** Each new number gives the draft of `view.focusId` the caret once. */
  readonly focusKey: number
  /** Why the drafts could not be read or an answer not begun, or ''. */
  readonly failure: string
  /** When the Drafter was asked, on the clock of `Date.now`; null while it isn't at work. */
  readonly draftingSince: number | null
  /** How the last request ended, or the last send. */
  readonly outcome: { readonly state: DraftingOutcome; readonly message: string } | null

  readonly toggle: () => Promise<void>
  readonly collapse: () => void
  readonly fold: (draftId: string) => void
  readonly unfold: (draftId: string) => Promise<void>
  readonly sent: (draftId: string, line: string) => void
  readonly changed: () => void
  readonly askDrafter: () => Promise<void>
  readonly answer: (mode: ReplyMode) => void
}

interface Shown extends Pick<Dock, 'isOpen' | 'view' | 'focusKey'> {}

/**
 * The drafts of one thread, and which of them are open. It lives and dies with the thread. What ends later than that has
 * still changed the store, and is told to `onChanged` alone.
 */
export function useDock(options: DockOptions, onEmptied: () => void): Dock {
  const { threadId, answered, written, openDraftId, openDraftKey = 0, onChanged } = options
  const [drafts, setDrafts] = useState<Dock['drafts']>(null)
  const [shown, setShown] = useState<Shown>({ isOpen: false, view: REVIEW_ALL, focusKey: 0 })
  const [failure, setFailure] = useState('')
  const [draftingSince, setDraftingSince] = useState<number | null>(null)
  const [outcome, setOutcome] = useState<Dock['outcome']>(null)
  const [answerOnce] = useState(() => singleFlight())
  const here = useLatest(threadId)
  const isHere = () => here.current === threadId

  const collapse = () => setShown((last) => ({ ...last, isOpen: false }))
  const setView = (change: (view: DockView) => DockView) => setShown((last) => ({ ...last, view: change(last.view) }))
  const show = (draftId: string, focusKey: number) =>
    setShown(({ view }) => ({ isOpen: true, view: draftAskedFor(view, draftId), focusKey }))

  const request = openDraftId === undefined ? '' : `${openDraftId} ${openDraftKey}`
  const [taken, setTaken] = useState('')
  if (taken !== request) {
    setTaken(request)
    if (openDraftId !== undefined) show(openDraftId, openDraftKey)
  }

  const elsewhere = useChangesElsewhere()
  const { refresh } = useReading({
    subject: threadId,
    again: `${request} ${elsewhere.count}`,
    read: () => window.tolvane.composeDrafts(1000),
    onRead(all) {
      const found = inTheirPlaces(
        drafts ?? [],
        all.filter((draft) => draft.threadId === threadId),
      )
      setDrafts(found)
      setFailure('')
      const left = drafts === null && takeLeftDraft(found)
      if (left) show(left.id, Date.now())
      if (found.length > 0) return
      onEmptied()
      collapse()
    },
    onFailure(sentence) {
      setDrafts((last) => last ?? []) // what is being written stays
      setFailure(sentence)
    },
  })
  useOutsideChanges(drafts, refresh)

  const changed = () => {
    refresh()
    onChanged?.()
  }
  return {
    ...shown,
    drafts,
    failure,
    draftingSince,
    outcome,
    collapse,
    changed,
    async toggle() {
      if (shown.isOpen) return collapse()
      const minimized = new Set<string>()
      for (const { id } of drafts ?? []) if (await cameForward(id)) minimized.add(id)
      if (minimized.size === drafts?.length) return
      setShown((last) => ({ ...last, isOpen: true, view: { ...REVIEW_ALL, minimized } }))
    },
    fold: (draftId) => setView((view) => draftFolded(view, draftId)),
    async unfold(draftId) {
      if (!(await cameForward(draftId))) setView((view) => draftUnfolded(view, draftId))
    },
    sent(draftId, line) {
      setView((view) => foldAfterSend(view, draftId, written()))
      setOutcome({ state: 'success', message: line })
    },
    async askDrafter() {
      setDraftingSince(Date.now())
      setOutcome(null)
      setFailure('')
      const refusal = await refusalOfDrafter(threadId)
      if (!refusal) changed()
      setDraftingSince(null)
      if (refusal) return setOutcome({ state: 'error', message: `Could not prepare the reply: ${refusal}` })
      setOutcome({ state: 'success', message: DRAFT_READY })
      setShown((last) => ({ ...last, isOpen: true }))
    },
    answer(mode) {
      answerOnce(async () => {
        setOutcome(null)
        setFailure('')
        try {
          const draftId = await draftAnswer({ mode, threadId, sourceMessageId: answered(mode) }, isHere)
          if (draftId !== null) show(draftId, Date.now())
          changed()
        } catch (error) {
          setFailure(ipcErrorMessage(error))
        }
      })
    },
  }
}

const DRAFT_READY = 'Draft ready — review it against the newest message. Nothing was sent.'
