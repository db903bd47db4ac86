import type { ComposeDraftView } from '#shared/views/compose.ts'
import { pollUpdate } from '../rules/send-status.ts'
import { type EditorState, EMPTY_EDITOR, editorOf } from './editor-state.ts'

export interface ScreenState {
  /** As last read or written. Null until it is there. */
  readonly draft: ComposeDraftView | null
  readonly editor: EditorState
  /** Something typed is not stored. */
  readonly dirty: boolean
  /** The one line for all that goes wrong, or ''. */
  readonly error: string
  /** The rows of Cc and Bcc were asked for, or came with the draft. */
  readonly copiesOpen: boolean
  /** Send is saving and queueing: the fields take no keys. */
  readonly sending: boolean
  /** When this window queued the draft, in milliseconds, or null. */
  readonly queuedAt: number | null
  /** The background process holds the draft, and has to be asked what becomes of it. */
  readonly isFollowed: boolean
}

/** What a composer shows of its draft: the stored one and the text over it. It asks nobody, and writes nothing. */
export class DraftOnScreen {
  readonly #listeners = new Set<() => void>()
  #state: ScreenState = {
    draft: null,
    editor: EMPTY_EDITOR,
    dirty: false,
    error: '',
    copiesOpen: false,
    sending: false,
    queuedAt: null,
    isFollowed: false,
  }
  #edits = 0
  #storedEdits = 0
  #errorsShown = 0
  #reloads = 0

  /** Of this moment, drawn or not. */
  get state(): ScreenState {
    return this.#state
  }

  /** Counts what was typed, for a save to say up to where it has stored it. */
  get edits(): number {
    return this.#edits
  }

  get errorsShown(): number {
    return this.#errorsShown
  }

  /** How often another text has taken the place of what was typed. */
  get reloads(): number {
    return this.#reloads
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  show(change: Partial<Omit<ScreenState, 'dirty'>>): void {
    this.#state = { ...this.#state, ...change, dirty: this.#edits !== this.#storedEdits }
    for (const listener of this.#listeners) listener()
  }

  showError(error: string): void {
    if (error) this.#errorsShown++
    this.show({ error })
  }

  edit(field: keyof EditorState, text: string): void {
    this.#edits++
    this.show({ editor: { ...this.#state.editor, [field]: text }, error: '' })
  }

  /** The first so many edits are stored, or given up. */
  settleEdits(edits = this.#edits): void {
    this.#storedEdits = Math.max(this.#storedEdits, edits)
    this.show({})
  }

  /** Leaves the text as it was typed. */
  showDraft(draft: ComposeDraftView): void {
    this.show({ draft, isFollowed: !pollUpdate(draft).stop })
  }

  /** Puts the stored text in the place of what was typed. */
  reload(draft: ComposeDraftView): void {
    const hasCopies = draft.cc.length + draft.bcc.length > 0
    this.#reloads++
    this.#storedEdits = this.#edits
    this.show({ editor: editorOf(draft), copiesOpen: this.#state.copiesOpen || hasCopies })
    this.showDraft(draft)
  }

  /** For a draft that came some other way than by a save. It may be an old answer, or rewritten in another window. */
  catchUp(next: ComposeDraftView): void {
    const { draft, dirty } = this.#state
    if (draft && next.revision < draft.revision) return
    const isRewritten = draft !== null && !isSameText(editorOf(draft), editorOf(next))
    if (!isRewritten) this.showDraft(next)
    else if (!dirty) this.reload(next) // else the next save is refused, which tells the user
  }
}

function isSameText(one: EditorState, other: EditorState): boolean {
  return JSON.stringify(one) === JSON.stringify(other)
}
