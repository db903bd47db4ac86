import type { MailboxQueryView } from '#shared/views/mailbox.ts'
import type { ViewId } from './view-ids.ts'

/** Where the user was in the mail view. No word of any mail. */
export interface InboxResume {
  readonly query: MailboxQueryView
  readonly threadId?: string
  /** The draft that was open under the list. A restart closes it. */
  readonly composer?: InboxComposer
}

export interface InboxComposer {
  readonly draftId: string
  readonly autoFocus: 'to' | 'body'
  readonly key: number
}

/** A conversation that was open in a window over its view. */
export interface ThreadResume {
  readonly view: ViewId
  readonly threadId: string
}

/** The view that the user works in, and where in it they are. */
export interface WorkspaceResume {
  readonly view: ViewId
  /** What is shown of it, such as a queue or the mail of one route. */
  readonly focus?: string
  /** The conversation that is open over it. */
  readonly threadId?: string
}

/**
 * Where the user is, for whoever has to leave in the middle of something: an update restarts the application, or a draft lacks
 * a signature. Each view remembers its part here, and takes it back once.
 */
let workspace: WorkspaceResume = { view: 'triage' }
let inbox: InboxResume | undefined
/** What the views that they are for have not taken yet. */
let restoredInbox: InboxResume | undefined
let restoredThread: ThreadResume | undefined
let leftDraftId: string | undefined

/** Settings are where one installs an update or writes a signature, and nobody wants to come back there. */
export function rememberUpdateView(view: ViewId, focus: string | undefined): void {
  if (view === 'settings' || view === 'setup') return
  workspace = { ...(view === workspace.view && workspace), view, focus }
}

/** Without an id none is open. */
export function rememberUpdateThread(threadId?: string): void {
  workspace = { ...workspace, threadId }
}

export function rememberUpdateInbox(state: InboxResume): void {
  inbox = state
}

export function rememberedUpdateView(): WorkspaceResume {
  return workspace
}

export function rememberedUpdateInbox(): InboxResume | undefined {
  return inbox
}

/** The next mail view begins here. */
export function restoreUpdateInbox(state: InboxResume): void {
  inbox = state
  restoredInbox = state
}

export function readUpdateInbox(): InboxResume | undefined {
  return restoredInbox
}

export function consumeUpdateInbox(): void {
  restoredInbox = undefined
}

export function restoreUpdateThread(thread: ThreadResume): void {
  restoredThread = thread
}

/** Only the view that it was open over gets it, and only once. */
export function takeUpdateThread(view: string): string | undefined {
  if (restoredThread?.view !== view) return undefined
  const { threadId } = restoredThread
  restoredThread = undefined
  return threadId
}

/** For a moment, as to write a signature. Back in the view, the user finds it open. */
export function leaveDraft(draftId: string): void {
  const { view, threadId } = workspace
  if (view === 'mail') restoredInbox = inbox
  if (view === 'drafts') restoredInbox = { query: {}, composer: inbox?.composer }
  if (threadId !== undefined) restoredThread = { view, threadId }
  const isUnderList = restoredInbox?.composer?.draftId === draftId // one draft, one composer
  leftDraftId = isUnderList ? undefined : draftId
}

/** For the thread that has these drafts: the one that was left, once. */
export function takeLeftDraft<Draft extends { readonly id: string }>(drafts: readonly Draft[]): Draft | undefined {
  const left = drafts.find(({ id }) => id === leftDraftId)
  if (left) leftDraftId = undefined
  return left
}
