import type { ComposeDraftView } from '#shared/views/compose.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { isPreparingUpdate, registerUpdateSave } from '../../window/updates/update-restart.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import { flushOutcome, notSavedMessage, saveFailure } from '../rules/save-rules.ts'
import { clearsErrorAfterQueue, queueAfterSettle } from '../rules/send-rules.ts'
import { pollUpdate, sentLine } from '../rules/send-status.ts'
import { autosave } from './autosave.ts'
import { DraftOnScreen } from './draft-on-screen.ts'
import { type EditorState, editedFields } from './editor-state.ts'
import { WriteChain } from './write-chain.ts'

export interface ComposeCallbacks {
  /** Something was stored: lists that show the draft have to be read again. */
  readonly onChanged?: () => void
  /** Once, with the line that says when the draft was sent and to whom. */
  readonly onSent?: (line: string) => void
}

/** What came of a Send. Of what went wrong the user has been told; "confirm-retry" has to be asked. */
export type SendResult = 'busy' | 'unsaved' | 'confirm-retry' | 'queued' | 'failed'

const GONE = 'That draft no longer exists.'

const openDrafts = new Map<string, OpenDraft>()

/**
 * The same one for all composers of this window that show the draft, and for the next while the last still writes: two that
 * know nothing of each other would refuse each other's saves. What could not be saved waits here until it opens again.
 */
export function openDraft(id: string): OpenDraft {
  return openDrafts.get(id) ?? new OpenDraft(id)
}

/** Somebody sees it, or it still has something to save. */
export function isDraftOpen(id: string): boolean {
  return openDrafts.has(id)
}

/** Ends when all that was typed in this window is stored, or could not be. */
export async function flushOpenDrafts(): Promise<void> {
  await Promise.all([...openDrafts.values()].map((draft) => draft.flush()))
}

/**
 * Keeps a stored draft and what is typed over it together. The stored one is what goes out, so every write names the revision
 * that it has seen, and they run one after the other.
 */
export class OpenDraft {
  readonly screen = new DraftOnScreen()
  readonly #id: string
  readonly #openers = new Set<() => ComposeCallbacks>()
  readonly #writes = new WriteChain()
  readonly #saveSoon = autosave(() => this.flush())
  #saveError = ''
  #attachmentError = ''
  #attachmentFailures = 0
  #isRefusalShown = false
  #isAnnounced = false
  #endRestartGuard: (() => void) | undefined

  constructor(id: string) {
    this.#id = id
    this.screen.subscribe(() => this.#announceSent()) // first of all, so that nobody draws it before the openers know
  }

  /** While a composer shows it. Returns what closes it, which still saves what was typed. */
  open(callbacks: () => ComposeCallbacks): () => void {
    const opener = () => callbacks()
    this.#openers.add(opener)
    openDrafts.set(this.#id, this)
    this.#endRestartGuard ??= registerUpdateSave(() => this.#saveForRestart())
    window.addEventListener('blur', this.flush)
    window.addEventListener('beforeunload', this.#saveAtOnce) // for 'pagehide' the engine waits only half a second
    if (this.screen.state.draft) this.#catchUp().then(this.flush)
    else this.load()
    return () => void this.flush().then(() => this.#close(opener))
  }

  #close(opener: () => ComposeCallbacks) {
    const { draft, dirty } = this.screen.state
    this.#openers.delete(opener)
    if (this.#openers.size > 0 || (dirty && draft?.state === 'editing')) return
    window.removeEventListener('blur', this.flush)
    window.removeEventListener('beforeunload', this.#saveAtOnce)
    this.#endRestartGuard?.()
    this.#endRestartGuard = undefined
    openDrafts.delete(this.#id)
  }

  /** Shows the stored draft, or why there is none. */
  readonly load = async (): Promise<void> => {
    try {
      const stored = await this.#read()
      if (stored && stored.state !== 'discarded') {
        this.#takeUp(stored)
        this.setError('')
      } else {
        this.setError(GONE)
        this.#tellChanged() // the list that it was opened from has missed it
      }
    } catch (failure) {
      this.setError(ipcErrorMessage(failure))
    }
  }

  readonly setError = (message: string): void => this.screen.showError(message)

  readonly openCopies = (): void => this.screen.show({ copiesOpen: true })

  readonly change = (field: keyof EditorState, text: string): void => {
    if (isPreparingUpdate()) return
    this.#isRefusalShown = false
    this.screen.edit(field, text)
    this.#saveSoon()
  }

  /** Nothing that was typed since the last save will be written. */
  readonly abandonEdits = (): void => this.screen.settleEdits()

  /** Saves what was typed. Gives the draft as it is after all writes that were asked for before. */
  readonly flush = async (): Promise<ComposeDraftView | null> => {
    if (this.screen.state.dirty) await this.#writes.run(() => this.#save())
    else await this.#writes.settled()
    return this.screen.state.draft
  }

  async #save(): Promise<void> {
    const { draft, editor, dirty } = this.screen.state
    if (draft?.state !== 'editing' || !dirty) return
    const { edits } = this.screen
    const request = { id: draft.id, expectedRevision: draft.revision, ...editedFields(editor) }
    try {
      const saved = await window.tolvane.saveComposeDraft(request)
      this.#endError(this.#saveError)
      this.#saveError = ''
      this.#isRefusalShown = false
      this.screen.showDraft(saved)
      this.screen.settleEdits(edits)
      this.#tellChanged()
    } catch (failure) {
      this.#saveError = await this.#showFailure(failure)
    }
  }

  /**
   * For a page that ends and can't wait for its turn. A write under way may leave the revision as it is or raise it by one or
   * two: the first save that fits is stored, the others change nothing.
   */
  readonly #saveAtOnce = (): void => {
    const { draft, editor, dirty, sending } = this.screen.state
    if (draft?.state !== 'editing') return
    if (dirty) {
      for (const ahead of this.#writes.isBusy ? [0, 1, 2] : [0]) {
        const request = { id: draft.id, expectedRevision: draft.revision + ahead, ...editedFields(editor) }
        window.tolvane.saveComposeDraft(request).catch(() => {})
      }
    }
    if (sending) window.tolvane.abandonComposeSend(draft.id).catch(() => {})
  }

  /**
   * Changes the draft's files, behind what was typed so far. `apply` gets the draft as it is when its turn comes. What goes
   * wrong is shown.
   */
  readonly mutate = async (apply: (draft: ComposeDraftView) => Promise<ComposeDraftView>): Promise<void> => {
    this.#endError(this.#attachmentError) // the user tries again
    this.flush()
    await this.#writes.run(async () => {
      const { draft } = this.screen.state
      if (!draft) return
      try {
        this.accept(await apply(draft))
      } catch (failure) {
        this.#attachmentFailures++
        this.#attachmentError = await this.#showFailure(failure)
        await this.#catchUp() // it may have raised the revision before it failed
      }
    })
  }

  /** Gives the saved draft, or null when what is on screen could not be saved. Then it has said why. */
  readonly saveBeforeLeaving = async (): Promise<ComposeDraftView | null> => {
    if (await this.#settle()) return this.screen.state.draft
    this.#refuse(this.#saveError)
    return null
  }

  /** As it is at this moment, for what goes on after a wait. */
  readonly currentEditor = (): EditorState => this.screen.state.editor

  /** "Not saved" was said, and nothing has been typed or saved since. */
  readonly refusedToLeave = (): boolean => this.#isRefusalShown

  async #saveForRestart(): Promise<boolean> {
    const { draft, sending } = this.screen.state
    if (sending) return false
    if (draft?.state !== 'editing') return true // also when there is none to be written on
    return (await this.saveBeforeLeaving()) !== null
  }

  /**
   * Queues what is on screen, once it is stored. `beforeQueue` is called when only the background process can still refuse
   * it.
   */
  readonly send = async (retryConfirmed = false, beforeQueue = () => {}): Promise<SendResult> => {
    if (this.screen.state.sending || isPreparingUpdate()) return 'busy'
    const attachmentFailuresAtStart = this.#attachmentFailures
    const errorsAtStart = this.screen.errorsShown
    this.screen.show({ sending: true })
    try {
      const isSettled = await this.#settle()
      return await this.#writes.run(async () => {
        const { draft, dirty } = this.screen.state
        const attachmentFailuresNow = this.#attachmentFailures
        const saved = isSettled && !dirty
        if (!draft || !queueAfterSettle({ saved, attachmentFailuresAtStart, attachmentFailuresNow })) {
          this.#refuse(attachmentFailuresNow === attachmentFailuresAtStart ? this.#saveError : this.#attachmentError)
          return 'unsaved'
        }
        if (draft.state === 'send_unknown' && !retryConfirmed) return 'confirm-retry'
        beforeQueue()
        return await this.#queue(draft, errorsAtStart)
      })
    } finally {
      this.screen.show({ sending: false })
    }
  }

  async #queue({ id, revision }: ComposeDraftView, errorsAtStart: number): Promise<SendResult> {
    try {
      const queued = await window.tolvane.queueComposeSend(id, revision)
      if (clearsErrorAfterQueue({ errorsAtStart, errorsNow: this.screen.errorsShown })) this.setError('')
      this.screen.show({ queuedAt: Date.now() })
      this.accept(queued)
      sendWindowEvent('tolvane:refresh') // the window follows it too, should the user go on to something else
      return 'queued'
    } catch (failure) {
      await this.#showFailure(failure)
      return 'failed'
    }
  }

  /** Asks what has become of a draft that the background process holds. */
  readonly follow = async (): Promise<void> => {
    const next = await this.#read().catch(() => undefined) // the next time may go better
    if (next === undefined) return
    if (next) {
      this.screen.catchUp(next)
    } else {
      this.screen.show({ isFollowed: false })
      this.setError(GONE)
    }
    if (pollUpdate(next).changed) this.#tellChanged()
  }

  /** Takes over a draft that a call outside the order of writes has given: Undo, Recheck or Discard. */
  readonly accept = (next: ComposeDraftView): void => {
    this.screen.catchUp(next)
    this.#tellChanged()
  }

  #announceSent(): void {
    const { draft } = this.screen.state
    if (draft?.state !== 'sent' || this.#isAnnounced) return
    this.#isAnnounced = true
    for (const callbacks of this.#openers) callbacks().onSent?.(sentLine(draft))
    this.#tellChanged()
  }

  #tellChanged(): void {
    for (const callbacks of this.#openers) callbacks().onChanged?.()
  }

  /**
   * Whether all that was on screen is stored now. Not so when another window's text has taken its place: nobody meant to send
   * that.
   */
  async #settle(): Promise<boolean> {
    const { reloads } = this.screen
    const flushed = async () => {
      const draft = await this.flush()
      return flushOutcome({ saved: draft !== null, dirty: this.screen.state.dirty, failed: this.#saveError !== '' })
    }
    let outcome = await flushed()
    if (outcome === 'retry') outcome = await flushed()
    return outcome === 'saved' && reloads === this.screen.reloads
  }

  #refuse(reason: string): void {
    this.#isRefusalShown = true
    this.setError(notSavedMessage(reason))
  }

  /** Gives the sentence that it shows. */
  async #showFailure(failure: unknown): Promise<string> {
    const { message, reload } = saveFailure(ipcErrorMessage(failure))
    this.setError(message)
    const stored = reload && (await this.#read().catch(() => null))
    if (stored) this.#takeUp(stored)
    return message
  }

  /** Takes a reason off the screen that is past, also where it says why something else was refused. */
  #endError(reason: string): void {
    if (reason && this.screen.state.error.endsWith(reason)) this.setError('')
  }

  #takeUp(stored: ComposeDraftView): void {
    this.#saveError = ''
    this.#isRefusalShown = false
    this.screen.reload(stored)
  }

  async #catchUp(): Promise<void> {
    const stored = await this.#read().catch(() => null)
    if (stored) this.screen.catchUp(stored)
  }

  #read(): Promise<ComposeDraftView | null> {
    return window.tolvane.composeDraft(this.#id)
  }
}
