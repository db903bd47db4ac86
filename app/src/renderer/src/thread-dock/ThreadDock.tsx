import { type RefObject, useEffect, useImperativeHandle, useRef } from 'react'
import { DraftingStatus } from '../agents/DraftingStatus.tsx'
import { useLayerEscape } from '../components/dialog/use-layer-escape.ts'
import { useKeptFocus } from '../hooks/use-kept-focus.ts'
import { answeredMessage } from '../thread/shown-messages.ts'
import { type ActiveThreadTarget, type ReplyMode, registerActiveThread } from '../window/commands/active-thread.ts'
import { DockedDraft } from './DockedDraft.tsx'
import { DockLine } from './DockLine.tsx'
import { dockLayout } from './dock-view.ts'
import { useAnsweredInView } from './use-answered-in-view.ts'
import { type DockOptions, useDock } from './use-dock.ts'
import { useUnseenSources } from './use-unseen-sources.ts'
import './ThreadDock.css'

export interface ThreadDockProps extends Omit<DockOptions, 'answered' | 'written'> {
  /** The message that a list shows the thread by. See `answeredMessage`. */
  readonly listedId?: string
  /** Off where the screen has a Reply of its own. */
  readonly showReply?: boolean
  /** The menu's Reply, Reply all and Forward act here. */
  readonly commandTarget?: boolean
  /** The thread's messages. They take the focus when what has it goes and nothing comes in its place. */
  readonly home: RefObject<HTMLElement | null>
  /** What has become of the drafts shows that the thread may have newer messages than the screen. Always the same function. */
  readonly onUnseen: () => void
}

/**
 * The drafts of a thread and the way to answer it, at the foot of whatever shows the thread. Closed it is one line; open, it
 * has a composer for each draft, or a row for those that are folded.
 */
export function ThreadDock({ commandTarget = false, ...props }: ThreadDockProps) {
  const target = useRef<ActiveThreadTarget>(null)
  // Another thread is no reason to register anew: what has come later would lose its place before this one.
  useEffect(() => {
    if (commandTarget) return registerActiveThread({ reply: (mode) => target.current?.reply(mode) })
  }, [commandTarget])
  return <Dock key={props.threadId} {...props} target={target} />
}

interface DockProps extends Omit<ThreadDockProps, 'commandTarget'> {
  readonly target: RefObject<ActiveThreadTarget | null>
}

function Dock({ showReply = true, listedId, home, onUnseen, target, ...options }: DockProps) {
  const section = useRef<HTMLElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const toggle = useRef<HTMLButtonElement>(null)
  const goHome = () => home.current?.focus({ preventScroll: true })
  const answered = (mode: ReplyMode) => answeredMessage(home.current, mode, listedId)
  const written = () => {
    const place = [...(body.current?.children ?? [])].findIndex((draft) => draft.contains(document.activeElement))
    return entries[place]?.draft.id
  }
  const dock = useDock({ ...options, answered, written }, () => {
    if (body.current?.contains(document.activeElement)) goHome()
  })
  const { drafts, isOpen, view, draftingSince, outcome, failure } = dock
  useImperativeHandle(target, () => ({ reply: dock.answer }))
  useKeptFocus(section)
  useLayerEscape(section, isOpen, () => {
    toggle.current?.focus() // before the composers go
    dock.collapse()
  })
  useUnseenSources(drafts, home, onUnseen)
  const entries = isOpen ? dockLayout(drafts ?? [], view) : []
  const isAnswering = entries.some(({ folded }) => !folded)
  useAnsweredInView(home, isAnswering)
  return (
    <section ref={section} className="thread-dock" aria-label="Drafts and reply" data-dock-open={isOpen}>
      <div className="thread-dock__column">
        <DockLine
          dock={dock}
          toggleRef={toggle}
          showReply={showReply}
          onDraft={() => {
            goHome() // the button goes
            dock.askDrafter()
          }}
        />
        {(draftingSince !== null || outcome) && (
          <DraftingStatus
            compact
            state={draftingSince === null && outcome ? outcome.state : 'working'}
            startedAt={draftingSince ?? undefined}
            message={outcome?.message}
          />
        )}
        {failure && (
          <p className="thread-dock__failure" role="alert">
            Could not load or prepare a reply: {failure}
          </p>
        )}
        {entries.length > 0 && (
          <div ref={body} className="thread-dock__drafts">
            {entries.map((entry) => (
              <DockedDraft key={entry.draft.id} {...entry} dock={dock} onOvertaken={onUnseen} />
            ))}
          </div>
        )}
      </div>
    </section>
  )
}
