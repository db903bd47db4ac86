import type { TaskDetailView } from '#shared/views/tasks.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { caughtUp, changedFields, NO_TEXTS, type TaskField, type TaskTexts, textsOf, writeField } from './task-texts.ts'

export interface EditorState {
  /** As last read. Null until it is there. */
  readonly task: TaskDetailView | null
  readonly texts: TaskTexts
  /** A progress note that has not been added. */
  readonly note: string
  readonly isSaving: boolean
  /** Why the last read or save failed, or ''. */
  readonly failure: string
}

export type SaveResult = 'written' | 'nothing to write' | 'failed'

/** Both by task, for as long as the window lives: notes that were begun, and what could not be written when a workspace went. */
const begunNotes = new Map<string, string>()
const unwritten = new Map<string, Partial<TaskTexts>>()

/** A stored task and what is typed over it. Saves run one after the other, each with the texts of its own moment. */
export class TaskEditor {
  readonly #taskId: string
  readonly #listeners = new Set<() => void>()
  #state: EditorState
  #lastSave: Promise<unknown> = Promise.resolve()
  #isGone = false
  #hasLeft = false
  #onChanged = () => {}

  constructor(taskId: string) {
    this.#taskId = taskId
    this.#state = { task: null, texts: NO_TEXTS, note: begunNotes.get(taskId) ?? '', isSaving: false, failure: '' }
  }

  /** Of this moment, drawn or not. */
  get state(): EditorState {
    return this.#state
  }

  /** The fields say something that is not stored. */
  get isChanged(): boolean {
    const { task, texts } = this.#state
    return task !== null && changedFields(texts, task).length > 0
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** While the workspace is there. `onChanged` hears of all that is written. Returns what ends it, and loses nothing. */
  open(onChanged: () => void): () => void {
    this.#onChanged = onChanged
    this.#hasLeft = false
    this.load()
    window.addEventListener('beforeunload', this.#leave) // for 'pagehide' the engine waits only half a second
    return () => {
      window.removeEventListener('beforeunload', this.#leave)
      this.#leave()
    }
  }

  readonly type = (field: TaskField, text: string): void => {
    this.#hasLeft = false // the window was kept from closing
    this.#show({ texts: { ...this.#state.texts, [field]: text } })
  }

  readonly typeNote = (note: string): void => {
    begunNotes.set(this.#taskId, note)
    this.#show({ note })
  }

  /** Shows the task as it is stored now. What is being typed stays. */
  async load(): Promise<void> {
    try {
      this.#showTask(await this.#read())
      this.#show({ failure: '' })
    } catch (error) {
      this.#show({ failure: ipcErrorMessage(error) })
    }
  }

  /** Stores what the fields say at this moment. When it fails, it has told why. */
  readonly save = (): Promise<SaveResult> => {
    const { texts } = this.#state
    const save = this.#lastSave.then(() => this.#save(texts))
    this.#lastSave = save
    return save
  }

  async #save(texts: TaskTexts): Promise<SaveResult> {
    if (this.#state.task === null || this.#isGone || this.#hasLeft) return 'nothing to write'
    this.#show({ isSaving: true, failure: '' })
    try {
      const stored = await this.#read()
      const fields = changedFields(texts, stored)
      for (const field of fields) {
        if (!this.#hasLeft) await writeField(this.#taskId, field, texts[field])
      }
      this.#showTask(fields.length > 0 ? await this.#read() : stored, texts)
      if (fields.length === 0) return 'nothing to write'
      this.#onChanged()
      return 'written'
    } catch (error) {
      this.#show({ failure: ipcErrorMessage(error) })
      return 'failed'
    } finally {
      this.#show({ isSaving: false })
    }
  }

  /** Adds the note as it is now, and fails with the reason. */
  async addNote(): Promise<void> {
    const sent = this.#state.note.trim()
    if (sent === '' || (await this.save()) === 'failed') return
    const actionId = await window.tolvane.addTaskNote(this.#taskId, sent)
    if (actionId !== null && this.#state.note.trim() === sent) this.typeNote('')
    await this.changed()
  }

  /** Something else than a field was written. */
  async changed(): Promise<void> {
    this.#onChanged()
    await this.load()
  }

  /** Neither a page that ends nor a component that goes can wait for an answer, and its fields never tell that they were left. */
  readonly #leave = (): void => {
    const { task, texts } = this.#state
    if (task === null || this.#hasLeft) return
    this.#hasLeft = true
    const writes = changedFields(texts, task).map(async (field) => {
      try {
        await writeField(this.#taskId, field, texts[field])
      } catch {
        unwritten.set(this.#taskId, { ...unwritten.get(this.#taskId), [field]: texts[field] })
      }
    })
    if (writes.length > 0) Promise.all(writes).then(this.#onChanged)
  }

  async #read(): Promise<TaskDetailView> {
    const task = await window.tolvane.taskDetail(this.#taskId)
    if (task) return task
    this.#isGone = true
    throw new Error('This task no longer exists.')
  }

  /** The fields follow the store, but for what was typed since they said `asked`. */
  #showTask(task: TaskDetailView, asked?: TaskTexts): void {
    const { task: before, texts } = this.#state
    if (before) {
      this.#show({ task, texts: caughtUp(texts, asked ?? textsOf(before), textsOf(task)) })
    } else {
      this.#show({ task, texts: { ...textsOf(task), ...unwritten.get(this.#taskId) } })
      unwritten.delete(this.#taskId)
    }
  }

  #show(change: Partial<EditorState>): void {
    this.#state = { ...this.#state, ...change }
    for (const listener of this.#listeners) listener()
  }
}
