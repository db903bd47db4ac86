import { useRef } from 'react'
import { BRIEF_TIME, clockText } from '#shared/daily-times.ts'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { BriefCard, DailyBrief } from '#shared/views/brief.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import { Button } from '../../components/Button.tsx'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { EmptyState } from '../../components/EmptyState.tsx'
import { Late } from '../../components/Late.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import { useLoaded } from '../../hooks/use-loaded.ts'
import { usePolling } from '../../hooks/use-polling.ts'
import { useMailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { useThreadModal } from '../../thread-window/use-thread-modal.tsx'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import { BriefNotes } from './BriefNotes.tsx'
import { BriefPlaceholder } from './BriefPlaceholder.tsx'
import { briefMeta, briefTitle } from './brief-words.ts'
import { useBriefBuild } from './use-brief-build.ts'
import { WrittenBrief } from './WrittenBrief.tsx'

export interface BriefProps {
  readonly status: StoreStatus | undefined
  readonly agents: readonly AgentConfig[] | undefined
  readonly onRefresh: () => void
  readonly onNavigate: Navigate<'triage' | 'drafts' | 'settings'>
}

const REFRESH_MS = 60_000

/** What today needs from the user, told before any mail is opened. */
export function Brief({ status, agents, onRefresh, onNavigate }: BriefProps) {
  const { actionsToday, mailCounts } = status ?? {}
  const elsewhere = useChangesElsewhere()
  const again = [actionsToday?.total, actionsToday?.reversed, mailCounts?.all, elsewhere.count].join()
  const loaded = useLoaded('brief', readBrief, again)
  usePolling(REFRESH_MS, loaded.reload)
  const changed = () => {
    loaded.reload()
    onRefresh()
  }
  const brief = loaded.value ?? null
  const building = useBriefBuild(brief, loaded.take)
  const isWriting = building.running === 'build'

  const reader = useThreadModal(changed)
  const menu = useMailRowMenu({
    agents,
    onChanged: changed,
    newestShown: (id) => brief?.cards.find(({ threadId }) => threadId === id)?.lastMessageAt,
  })
  const open = ({ threadId, subject, from }: BriefCard) => reader.open({ threadId, subject, meta: from })

  const screen = useRef<HTMLDivElement>(null)
  useKeptFocus(screen, { lists: '.brief-cards' })
  const buildButton = (label: string, tone?: 'primary') => (
    <Button
      tone={tone}
      disabled={building.running !== null || loaded.state === 'loading'}
      focusableWhenDisabled
      onClick={building.build}
    >
      {isWriting ? 'Writing…' : label}
    </Button>
  )
  const body = () => {
    if (brief) {
      const openMenu = (card: BriefCard, at: MenuAnchor) => menu.openFor(menuTarget(card), at, () => open(card))
      return <WrittenBrief {...{ brief, onNavigate }} onOpen={open} onOpenMenu={openMenu} />
    }
    if (isWriting) return <BriefPlaceholder activity="Writing" />
    if (loaded.state === 'loading') {
      return (
        <Late>
          <BriefPlaceholder activity="Loading" />
        </Late>
      )
    }
    if (loaded.state === 'failed') return null
    return <EmptyState {...(building.issue ? NOT_BUILT : NONE_YET)} action={buildButton('Build now', 'primary')} />
  }
  return (
    <>
      <div ref={screen} {...useDoubleClicks()}>
        <ViewHeader title={briefTitle()} meta={briefMeta(brief)} actions={buildButton(buildLabel(brief))} />
        {loaded.message && (
          <ErrorNote>
            Could not load the daily brief. Try loading it again.
            <Button onClick={loaded.reload}>Retry loading brief</Button>
          </ErrorNote>
        )}
        <BriefNotes brief={brief} building={building} onNavigate={onNavigate} />
        {body()}
      </div>
      {reader.modal}
      {menu.overlays}
    </>
  )
}

const NONE_YET = {
  title: 'No brief yet',
  detail:
    `One is written at ${clockText(BRIEF_TIME)} each morning from everything that arrived overnight. ` +
    "You can build today's now if the Reviewer has already run.",
}
const NOT_BUILT = {
  title: "Brief wasn't built",
  detail: 'The brief has not been saved. Use the recovery action above, then build it again.',
}

async function readBrief(): Promise<DailyBrief | null> {
  const brief = await window.tolvane.brief()
  sendWindowEvent('tolvane:refresh') // the sidebar counts the same
  return brief
}

function buildLabel(brief: DailyBrief | null): string {
  if (!brief) return 'Build now'
  return (brief.newerMessages ?? 0) > 0 ? 'Refresh summary' : 'Rebuild'
}

function menuTarget({ threadId, subject }: BriefCard) {
  return { threadId, subject, markedUnread: false, hidden: false }
}
