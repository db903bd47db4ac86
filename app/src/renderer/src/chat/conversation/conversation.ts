import type { ChatTurnView } from '#shared/views/chat.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { tellViewsOfChange } from '../../window/changes-elsewhere.ts'
import { type TaskContext, taskChatContext } from '../../window/task-context.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import {
  type ChatDraft,
  EMPTY_DRAFT,
  isBlank,
  isSameQuestion,
  questionOf,
  readChatDraft,
  recoverChatDraft,
  saveChatDraft,
} from './chat-draft.ts'
import { type ChatScope, conversationKey } from './chat-scope.ts'
import {
  MAX_QUEUED_QUESTIONS,
  type QueuedQuestion,
  readQueuedQuestions,
  writeQueuedQuestions,
} from './queued-questions.ts'

export interface ConversationState {
  /** As last read, the oldest first. */
  readonly turns: readonly ChatTurnView[]
  /** The task that it is about, while there is one. */
  readonly task?: TaskContext
  /** Nothing is asked before the conversation has been read. */
  readonly history: 'loading' | 'read' | 'failed'
  /** What Vesk is answering, until the answer is among the turns. It may also be the first of the queue. */
  readonly asking: QueuedQuestion | null
  /** It was asked from a window that has closed. Nobody tells this one when the answer is there. */
  readonly isInherited: boolean
  readonly queue: readonly QueuedQuestion[]
  /** After a failure the queue waits for the user. */
  readonly isPaused: boolean
  /** The last question that went to nobody and back into the box, if that was empty. */
  readonly refused: QueuedQuestion | null
  /** What kinds of changes the last answer offered that nobody can carry out. */
  readonly dropped: readonly string[]
  /** What the user has set going in an answer, until the turns say what came of it. */
  readonly action: ChatAction | null
  /** Why no reply was drafted, by the id of the offer. */
  readonly draftFailures: Readonly<Record<string, string>>
  /** The latest of what went wrong, or ''. */
  readonly problem: string
}

const UNREAD: ConversationState = {
  turns: [],
  history: 'loading',
  asking: null,
  isInherited: false,
  queue: [],
  isPaused: false,
  refused: null,
  dropped: [],
  action: null,
  draftFailures: {},
  problem: '',
}

export interface ChatAction {
  /** The id of the offer or of the answer that it is about. */
  readonly about: string
  /** On the clock of `Date.now`. */
  readonly startedAt: number
  /** How far it has come, or ''. */
  readonly progress: string
}

/** `report` says how far it has come. */
export type ChatWork = (report: (progress: string) => void) => Promise<string>

/** What a panel brings along when it opens. */
export interface Opening {
  readonly initialQuestion?: string
  /** Shows until the task has been read. */
  readonly context?: TaskContext
}

/**
 * A conversation with Vesk. It lives as long as the window, while the panels that draw it come and go: what was asked from
 * one is answered in the next. Questions go out one at a time, and the queue rests while nobody looks.
 */
export class Conversation {
  readonly key: string
  readonly #scope: ChatScope
  readonly #listeners = new Set<() => void>()
  #panels = 0
  #state: ConversationState
  #lastId: number
  /** What this window has asked and has heard nothing of. */
  #asked: QueuedQuestion | null = null
  #newestRead: Promise<Reading> | undefined
  /** The window before this one may have closed while this question was out, and its answer may have come since. */
  readonly #inheritedId: number | undefined

  constructor(scope: ChatScope) {
    this.#scope = scope
    this.key = conversationKey(scope)
    const queue = readQueuedQuestions(this.key)
    this.#inheritedId = queue[0]?.id
    this.#lastId = Math.max(0, ...queue.map(({ id }) => id))
    this.#state = { ...UNREAD, queue }
    writeQueuedQuestions(this.key, queue) // without what could not be read
  }

  /** Of this moment, drawn or not. */
  get state(): ConversationState {
    return this.#state
  }

  readonly subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  /** For each panel that shows it. Returns what ends that. */
  open({ initialQuestion, context }: Opening): () => void {
    this.#panels++
    saveChatDraft(this.key, readChatDraft(this.key, initialQuestion))
    const { task, refused, problem } = this.#state
    this.#show({ task: context ?? task, history: 'loading', isPaused: false, problem: refused ? problem : '' })
    this.refresh()
    return () => void this.#panels--
  }

  /** Ends when the turns are as the store has them. Then the queue goes on. */
  readonly refresh = async (): Promise<void> => {
    this.#show(await this.#read())
    this.#goOn()
  }

  /** The same after a failure. */
  readonly reload = (): Promise<void> => {
    this.#show({ history: 'loading', problem: '' })
    return this.refresh()
  }

  /** Asks what stands in the box, or puts it behind what waits already. False when it stays in the box. */
  readonly send = (): boolean => {
    const { history, asking, queue, refused } = this.#state
    const { body, refs } = readChatDraft(this.key)
    if (body.trim() === '' || history !== 'read') return false
    if (queue.length >= MAX_QUEUED_QUESTIONS) {
      this.say(`The local command queue is full at ${MAX_QUEUED_QUESTIONS}. Let it drain first.`)
      return false
    }
    const question = { id: ++this.#lastId, body: body.trim(), refs }
    saveChatDraft(this.key, EMPTY_DRAFT)
    if (asking || queue.length > 0) {
      const isAskedAgain = refused !== null && isSameQuestion(refused, question)
      this.#show({ queue: [...queue, question], ...(isAskedAgain && { refused: null, problem: '' }) })
    } else this.#ask(question)
    return true
  }

  readonly resume = (): void => {
    this.#show({ isPaused: false })
    this.reload() // the first question may have its answer by now
  }

  /** Takes a question off the queue, unless it is being asked. Without the one that failed, the queue goes on. */
  readonly remove = (id: number): void => {
    const { asking, queue, isPaused } = this.#state
    if (asking?.id === id) return
    const endsPause = isPaused && queue[0]?.id === id
    this.#show({
      queue: queue.filter((question) => question.id !== id),
      ...(endsPause && { isPaused: false, problem: '' }),
    })
    this.#goOn()
  }

  /** Puts a question into the box again, unless something else stands there. */
  readonly restore = ({ body, refs }: ChatDraft): void => {
    if (isBlank(readChatDraft(this.key))) {
      saveChatDraft(this.key, { body, refs })
      this.#show({ refused: null, problem: '' })
    } else this.say('Send or clear your current message before restoring this question.')
  }

  /**
   * Carries out what the user decides about an offer or an answer, one thing at a time, and ends when the turns say what came
   * of it: also what failed may have been done in part. `work` gives a sentence for the user, or ''. One about a draft is told
   * by its offer.
   */
  readonly act = async (about: string, work: ChatWork, isDrafting = false): Promise<void> => {
    if (this.#state.action) return
    const startedAt = Date.now()
    const report = (progress: string) => this.#show({ action: { about, startedAt, progress } })
    const noteFailure = (failure: string) => ({ draftFailures: { ...this.#state.draftFailures, [about]: failure } })
    this.#show({ problem: '', ...noteFailure('') })
    report('')
    const hiddenBefore = hiddenThreads(this.#state.turns)
    const sentence = await work(report).catch(ipcErrorMessage)
    const reading = await this.#read()
    const { refused, problem } = this.#state
    const outcome = isDrafting ? { problem: refused ? problem : '', ...noteFailure(sentence) } : { problem: sentence }
    this.#show({ action: null, ...outcome, ...reading })
    tellViewsOfChange([...hiddenThreads(this.#state.turns).difference(hiddenBefore)])
    sendWindowEvent('tolvane:refresh')
    this.#goOn()
  }

  /** Shows a sentence in the place of the one before. */
  readonly say = (problem: string): void => this.#show({ problem })

  #goOn(): void {
    const { turns, history, asking, queue, isPaused } = this.#state
    const [next] = queue
    if (!next || asking || history !== 'read' || this.#panels === 0) return
    if (next.id === this.#inheritedId && isAnswered(next, turns)) {
      this.#show({ queue: queue.slice(1), isPaused: turns.at(-1)?.error !== undefined, problem: '' })
      this.#goOn()
    } else if (!isPaused) this.#ask(next)
  }

  /** One change of the state ends a question, with all that follows from its end: nothing can ask it again in between. */
  async #ask(question: QueuedQuestion): Promise<void> {
    this.#asked = question
    this.#show({ isPaused: false, refused: null, dropped: [], problem: '' })
    const { isStored, dropped, failure } = await ask(this.#scope, question)
    const reading = await this.#read()
    const { queue } = this.#state
    const waits = queue.filter(({ id }) => id !== question.id)
    const isSentBack = !isStored && waits.length === queue.length
    if (isSentBack) saveChatDraft(this.key, recoverChatDraft(readChatDraft(this.key), question))
    this.#asked = null
    this.#show({
      queue: isStored ? waits : queue,
      isPaused: !isStored || failure !== '',
      refused: isSentBack ? question : null,
      dropped,
      problem: isStored ? '' : failure, // what was stored says itself why it failed
      ...reading,
    })
    if (isStored) sendWindowEvent('tolvane:refresh')
    this.#goOn()
  }

  /** Of reads that overlap, each gives what the last one says. */
  #read(): Promise<Reading> {
    const read: Promise<Reading> = readConversation(this.#scope).then((reading) =>
      this.#newestRead && this.#newestRead !== read ? this.#newestRead : reading,
    )
    this.#newestRead = read
    return read
  }

  #show(change: Partial<ConversationState>): void {
    const { turns } = this.#state
    const isOld = change.turns && JSON.stringify(change.turns) === JSON.stringify(turns)
    const next = { ...this.#state, ...change, ...(isOld && { turns }) } // nothing is drawn again for having been read
    const inherited = this.#asked ? null : beingAnswered(next)
    this.#state = { ...next, asking: this.#asked ?? inherited, isInherited: inherited !== null }
    this.#store()
    for (const listener of this.#listeners) listener()
  }

  /** Also what is out: should the application end before the answer, the next window asks it again. */
  #store(): void {
    const { queue } = this.#state
    const isWaiting = queue.some(({ id }) => id === this.#asked?.id)
    writeQueuedQuestions(this.key, this.#asked && !isWaiting ? [this.#asked, ...queue] : queue)
  }
}

/** Those that accepted offers keep off every screen. */
function hiddenThreads(turns: readonly ChatTurnView[]): Set<string> {
  const offers = turns.flatMap(({ proposals }) => proposals)
  const hiding = offers.filter(({ kind, state, undone }) => kind === 'hide' && state === 'applied' && !undone)
  return new Set(hiding.flatMap(({ targetThreadId }) => targetThreadId ?? []))
}

/** The newest question, while Vesk is at work on it. It may be the first of the queue. */
function beingAnswered({ turns, queue }: ConversationState): QueuedQuestion | null {
  const newest = turns.at(-1)
  const question = newest?.isBeingAnswered ? questionOf(newest) : undefined
  if (!question) return null
  return queue[0] && isSameQuestion(queue[0], question) ? queue[0] : { id: 0, ...question }
}

/** It is the newest question of all, and has its answer. */
function isAnswered(question: QueuedQuestion, turns: readonly ChatTurnView[]): boolean {
  return turns.at(-1)?.role === 'agent' && isSameQuestion(question, questionOf(turns.at(-2)))
}

interface Asked {
  /** It is part of the conversation now, with its answer or its failure. */
  readonly isStored: boolean
  readonly dropped: readonly string[]
  /** Why there is no answer, or ''. */
  readonly failure: string
}

async function ask({ threadId, taskId }: ChatScope, { body, refs }: QueuedQuestion): Promise<Asked> {
  const threadIds = refs.map((ref) => ref.threadId)
  try {
    const { turn, dropped, error = '' } = await window.tolvane.askVesk(threadId, body, threadIds, taskId)
    return { isStored: turn !== undefined, dropped, failure: error }
  } catch (error) {
    return { isStored: false, dropped: [], failure: ipcErrorMessage(error) }
  }
}

type Reading =
  | (Pick<ConversationState, 'turns' | 'task'> & { readonly history: 'read' })
  | { readonly history: 'failed'; readonly problem: string }

async function readConversation({ threadId, taskId }: ChatScope): Promise<Reading> {
  try {
    const [turns, task] = await Promise.all([
      window.tolvane.chatHistory(threadId, taskId),
      taskId === undefined ? null : window.tolvane.taskDetail(taskId),
    ])
    return { history: 'read', turns, task: task ? taskChatContext(task) : undefined }
  } catch (error) {
    return { history: 'failed', problem: ipcErrorMessage(error) }
  }
}
