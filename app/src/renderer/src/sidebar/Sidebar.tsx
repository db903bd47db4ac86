/*
 * Draws the sidebar and turns what the user does to its order into changes. The stored layout and
 * the routes are merged into one list of sections, which is both what is drawn and what drops and
 * key steps are reckoned from. A drop or a step becomes a Reorder and goes through useReordering,
 * which gives back the undo offer and the text to announce. Other edits of a section go through
 * the commands that it is given when it is drawn.
 */
import { type KeyboardEvent, type ReactNode, useEffect, useRef } from 'react'
import type { MailProvider } from '#shared/views/connection.ts'
import type { SidebarSection } from '#shared/views/sidebar.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'
import { Button } from '../components/Button.tsx'
import { firstClick } from '../components/first-click.ts'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { useDoubleClicks } from '../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../hooks/use-kept-focus.ts'
import { useRowMenu } from '../rows/row-menu/use-row-menu.tsx'
import type { Navigate, ViewId } from '../window/view-ids.ts'
import { DragHint, MoveUndo } from './order/MoveFeedback.tsx'
import { focusStopOf, stepOf } from './order/movable-elements.ts'
import { reorderByDrop, reorderByStep } from './order/reorder.ts'
import { useDragHint } from './order/use-drag-hint.ts'
import { useDragging } from './order/use-dragging.ts'
import { useReordering } from './order/use-reordering.ts'
import { RoutesSection } from './routes/RoutesSection.tsx'
import { isRouteSection, ROUTE_GROUP_ID } from './routes/route-queues.ts'
import { useRoutes } from './routes/use-routes.ts'
import { Section } from './Section.tsx'
import type { RowSurroundings } from './SectionRows.tsx'
import { SidebarFooter } from './SidebarFooter.tsx'
import { SidebarHeader } from './SidebarHeader.tsx'
import { routeCommands, storedCommands } from './section-commands.ts'
import type { SidebarCounts } from './shown-rows.ts'
import { shownSections } from './shown-sections.ts'
import { useStoredLayout } from './use-stored-layout.ts'
import './Sidebar.css'

export interface SidebarProps {
  readonly view: ViewId
  /** What is shown of the view: a queue of Triage, or a route of the mail. */
  readonly focus: string | undefined
  readonly onNavigate: Navigate
  readonly counts: SidebarCounts
  /**
   * Undefined counts as no mailbox: the header then disables Compose, and the footer says that
   * nothing is connected.
   */
  readonly accountEmail: string | undefined
  readonly provider: MailProvider | undefined
  /** The mailbox is there, but what it allowed is over. */
  readonly needsSignIn?: boolean
  /** Absent while there is no palette: then its button isn't drawn. */
  readonly onOpenPalette?: () => void
  /** Absent while there is no composer: then its button isn't drawn. */
  readonly onCompose?: () => void
  /** Another number means that the stored layout was changed outside the sidebar. */
  readonly revision: number
  /**
   * Merged with the stored layout by shownSections, unlike `counts`, which goes down to the
   * sections as it is.
   */
  readonly routes: RouteCountsView | undefined
  /** Says which mail didn't get out. */
  readonly unsentMail?: ReactNode
  readonly updateNotice: ReactNode
}

/** The way around the application, arranged by the user. A change shows once the store has answered, not before. */
export function Sidebar(props: SidebarProps) {
  const { view, focus, counts, onNavigate, accountEmail } = props
  // The scope of everything that looks for an element here: the kept focus, the scrolling and the
  // way back to what was moved.
  const list = useRef<HTMLElement>(null)
  useKeptFocus(list, { lists: '.app-sidebar__rows' })
  const stored = useStoredLayout(props.revision)
  const routes = useRoutes(view, focus)
  // Routes stand in this list beside the stored sections, so a place in it isn't a place in the
  // store. The functions in reorder.ts leave the routes out where they count stored sections.
  const { layout: sections, sizes } = shownSections(stored.layout, props.routes, routes.prefs, routes.list)
  const hint = useDragHint()
  const { change, reorder, offer, isUndoing, undo, announcement } = useReordering(stored, routes, hint.dismiss)
  // A drop that moves nothing gives null, so `reorder` has to take null as well.
  const dragging = useDragging(hint.dismiss, (held, target) => reorder(reorderByDrop(sections, held, target)))
  const rowMenu = useRowMenu({ onChanged() {}, label: 'Actions on this place' }) // it is told of no change: these have no journal

  // Keys bubble up from rows and headings to the nav, so one handler serves the whole list.
  // Alt+ArrowDown on a row, for example, makes stepOf give that row with a delta of 1.
  const step = (event: KeyboardEvent) => {
    const asked = stepOf(event)
    const next = asked && reorderByStep(sections, asked.moved, asked.delta)
    if (!next) return
    // Reached only when something moves. Alt+ArrowUp on the first row of a section has returned by
    // now, so the key keeps its default action and goes on to outer handlers.
    event.preventDefault()
    event.stopPropagation()
    reorder(next)
  }
  const moved = offer?.reorder.moved
  // The moved thing is looked up in the DOM, so this has to run after a render. `moved` is
  // compared by identity, so further renders with the same offer don't scroll again, and 'nearest'
  // leaves alone what is already in view.
  useEffect(() => {
    if (moved) focusStopOf(moved, list.current)?.scrollIntoView({ block: 'nearest' })
  }, [moved])

  const { length } = sections
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new one pushes down the button that has made it
  useEffect(() => {
    // Focus outside the list is left where it is: `contains` is false for it, and also for null.
    const focused = document.activeElement
    if (list.current?.contains(focused)) focused?.scrollIntoView({ block: 'nearest' })
  }, [length])

  const surroundings: RowSurroundings = {
    view,
    focus,
    counts,
    onNavigate,
    onRowMenu: rowMenu.open,
    dropTarget: dragging.target,
  }
  // The routes are keyed by a constant and not by their section's id. When another list of routes
  // is shown, the id changes but React keeps the mounted component and its state. This needs at
  // most one route section at a time, or two siblings would share a key.
  const drawSection = (section: SidebarSection) =>
    isRouteSection(section.id) ? (
      <RoutesSection
        key={ROUTE_GROUP_ID}
        {...surroundings}
        section={section}
        commands={routeCommands(section, routes.change)}
        list={section.id}
        sizes={sizes}
        onShowList={routes.showList}
      />
    ) : (
      <Section key={section.id} {...surroundings} section={section} commands={storedCommands(section, change)} />
    )

  // An undo offer takes precedence over the drag hint, so the two bars don't show together. The
  // announcement's span is keyed by its turn: the same text twice in a row still puts a new node
  // into the live region, where unchanged text would give a screen reader nothing to notice.
  return (
    <aside className="app-sidebar" aria-label="TolvaneMail navigation" {...useDoubleClicks()}>
      <SidebarHeader accountEmail={accountEmail} onCompose={props.onCompose} onOpenPalette={props.onOpenPalette} />
      <nav ref={list} className="app-sidebar__list" aria-label="Workspace" {...dragging.events} onKeyDown={step}>
        {stored.hasFailed && (
          <p className="app-sidebar__failure" role="alert">
            Could not load sidebar items. <Button onClick={stored.retry}>Retry</Button>
          </p>
        )}
        {sections.map(drawSection)}
        <button
          type="button"
          className="app-sidebar__new-section"
          aria-label="Add sidebar section"
          onClick={firstClick(() => change({ kind: 'addSection' }))}
        >
          <SidebarIcon name="plus" size={14} />
          New section
        </button>
      </nav>
      {props.unsentMail}
      {offer && (
        <MoveUndo
          offer={offer}
          isUndoing={isUndoing}
          onUndo={() => undo(offer)}
          moved={() => focusStopOf(offer.reorder.moved, list.current)}
        />
      )}
      {!offer && hint.isShown && <DragHint onDismiss={hint.dismiss} />}
      <p className="screen-reader-only" role="status" aria-live="polite" aria-atomic="true">
        <span key={announcement.turn}>{announcement.text}</span>
      </p>
      {props.updateNotice}
      <SidebarFooter
        view={view}
        provider={props.provider}
        isConnected={accountEmail !== undefined && !props.needsSignIn}
        onNavigate={onNavigate}
      />
      {rowMenu.overlays}
    </aside>
  )
}
