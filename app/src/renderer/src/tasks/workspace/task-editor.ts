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
  /** The task has been deleted. Nothing can be saved any more. */
  readonly isGone: boolean
}

export type SaveResult = 'written' | 'nothing to write' | 'failed'

/** What was typed and is not in the store, by task. It waits here until the workspace opens again. */
const unsaved = new Map<string, Partial<TaskTexts & { readonly note: string }>>()

/** A stored task and what is typed over it. Saves run one after the other, each with the texts of its own moment. */
export class TaskEditor {
  readonly #taskId: string
  readonly #listeners = new Set<() => void>()
  #state: EditorState
  #saves: Promise<unknown> = Promise.resolve()
  #hasLeft = false
  #onChanged = () => {}

  constructor(taskId: string) {
    this.#taskId = taskId
    const note = unsaved.get(taskId)?.note ?? ''
    this.#state = { task: null, texts: NO_TEXTS, note, isSaving: false, failure: '', isGone: false }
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

  /** While the workspace shows it. `onChanged` hears of all that was written. Returns what closes it. */
  open(onChanged: () => void): () => void {
    this.#onChanged = onChanged
    this.#hasLeft = false
    this.load()
    window.addEventListener('pagehide', this.#leave)
    return () => {
      window.removeEventListener('pagehide', this.#leave)
      this.#leave()
    }
  }

  readonly type = (field: TaskField, text: string): void => {
    this.#show({ texts: { ...this.#state.texts, [field]: text } })
  }

  readonly typeNote = (note: string): void => {
    unsaved.set(this.#taskId, { ...unsaved.get(this.#taskId), note })
    this.#show({ note })
  }

  /** Shows the task as it is stored now, and leaves what is being typed. */
  readonly load = async (): Promise<void> => {
    try {
      this.#showTask(await this.#read())
      this.#show({ failure: '' })
    } catch (error) {
      this.#show({ failure: ipcErrorMessage(error) })
    }
  }

  /** Stores what the fields say at this moment. If that fails, it has said why. */
  readonly save = (): Promise<SaveResult> => {
    const { task, texts, isGone } = this.#state
    if (task === null || isGone) return Promise.resolve('nothing to write')
    const save = this.#saves.then(() => this.#save(texts))
    this.#saves = save
    return save
  }

  async #save(texts: TaskTexts): Promise<SaveResult> {
    if (this.#hasLeft) return 'nothing to write' // all has been written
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

  /** Adds what stands in the note's field now. Fails with the reason. */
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

  /** Neither a page that ends nor a component that goes can wait for an answer, and no field says that it has lost the focus. */
  readonly #leave = (): void => {
    const { task, texts } = this.#state
    if (task === null || this.#hasLeft) return
    this.#hasLeft = true
    const writes = changedFields(texts, task).map((field) =>
      writeField(this.#taskId, field, texts[field]).catch(() => {
        unsaved.set(this.#taskId, { ...unsaved.get(this.#taskId), [field]: texts[field] })
      }),
    )
    if (writes.length > 0) Promise.all(writes).then(this.#onChanged)
  }

  async #read(): Promise<TaskDetailView> {
    const task = await window.tolvane.taskDetail(this.#taskId)
    if (task) return task
    this.#show({ isGone: true })
    throw new Error('This task no longer exists.')
  }

  /** In the fields, too, but for what was typed since `asked` was. */
  #showTask(task: TaskDetailView, asked?: TaskTexts): void {
    const { task: before, texts } = this.#state
    const shown = caughtUp(texts, asked ?? (before ? textsOf(before) : NO_TEXTS), textsOf(task))
    this.#show({ task, texts: before ? shown : { ...shown, ...takeUnsaved(this.#taskId) } })
  }

  #show(change: Partial<EditorState>): void {
    this.#state = { ...this.#state, ...change }
    for (const listener of this.#listeners) listener()
  }
}
