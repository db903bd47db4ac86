/*
 * Puts the Memory screen together: the list with its tabs and paging, one editor for corrections,
 * a context menu and the focus of the rows. Writes from the buttons of a row go through attempt,
 * which yields a problem to show when they fail; writes from the menu go through the menu's own
 * busy state and report. After a successful write the parent is told through onRefresh. What the
 * rows may call is gathered in one steady object, so that memoized rows are not drawn again for
 * nothing.
 */
import { useMemo, useRef } from 'react'
import type { MemoryItem } from '#shared/views/memory.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import { Button } from '../../components/Button.tsx'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { EmptyState } from '../../components/EmptyState.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useLatest } from '../../hooks/use-latest.ts'
import { useProblem } from '../../hooks/use-problem.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import { useRowMenu } from '../../rows/row-menu/use-row-menu.tsx'
import { useRowFocus } from '../../rows/use-row-focus.ts'
import { useSteadyRow } from '../../rows/use-steady-row.ts'
import { MemoryFoot } from './MemoryFoot.tsx'
import type { MemoryRowActions } from './MemoryRow.tsx'
import { MemoryTable } from './MemoryTable.tsx'
import { buildMemoryMenu } from './memory-menu.ts'
import { rowId } from './memory-page.ts'
import { countOf, emptyWords, MEMORY_TABS } from './memory-tabs.ts'
import { type MemoryAccess, useMemory } from './use-memory.ts'
import { useMemoryEditor } from './use-memory-editor.ts'
import '../../rows/steady-list.css'

export interface MemoryProps {
  readonly status: StoreStatus | undefined
  readonly onRefresh: () => void
}

/** What the agents have learned, for the user to confirm, correct or drop. */
export function Memory({ status, onRefresh }: MemoryProps) {
  const memory = useMemory(status?.actionsToday.total)
  const { tab, items, counts, requestMemoryReload } = memory
  const { message, clear, attempt } = useProblem()
  const editor = useMemoryEditor()
  const latestEditor = useLatest(editor.editor)
  const menu = useRowMenu({
    onChanged() {
      requestMemoryReload()
      onRefresh()
    },
    label: 'Actions on this memory',
  })
  // For writes that leave the wording alone. After a failure the editor stays open and the parent
  // hears nothing.
  const change = async (item: MemoryItem, write: (item: MemoryItem) => Promise<void>) => {
    if (!(await attempt(() => write(item)))) return
    // Closed by item and not outright, because a correction of some other statement may be in
    // progress.
    editor.closeOf(item)
    onRefresh()
  }
  const save = async (item: MemoryItem, statement: string) => {
    if (!(await attempt(() => memory.edit(item, statement)))) return
    // Has to be read after the wait: editor.editor in this closure is still the one from the
    // render in which the save began.
    const now = latestEditor.current
    if (now?.id === item.id && now.draft === statement) editor.close() // what was typed meanwhile stays, and where
    onRefresh()
  }
  /** In the words that its row shows: those may be a correction that nobody has saved. */
  const confirm = (item: MemoryItem) => {
    // A blank draft counts as no correction, so the statement is confirmed as it stands. With "Ana
    // decides, and Ben pays." typed, that text is saved instead.
    const typed = editor.editor?.id === item.id ? editor.editor.draft : ''
    return typed.trim() === '' ? change(item, memory.confirm) : save(item, typed)
  }
  const openMenu = (item: MemoryItem, at: MenuAnchor) => {
    // The text is reported only once the write has come through; a write that throws skips it and
    // leaves the failure to busyWhile.
    const reported = (write: (item: MemoryItem) => Promise<void>, text: string) =>
      menu.busyWhile(async () => {
        await write(item)
        menu.report(text)
      })
    const actions = {
      confirm: () => reported(memory.confirm, 'Confirmed — the agents will keep using it'),
      // The opener is the focus target if the anchor has one, else the element itself.
      edit: () => editor.open(item, at.focusTarget ?? at.element),
      forget: () => reported(memory.drop, 'Forgotten. The agents stop using it from the next read.'),
    }
    menu.open(at, buildMemoryMenu(item, menu, actions))
  }

  const screen = useRef<HTMLDivElement>(null)
  const tabs = useRef<HTMLDivElement>(null)
  useSteadyRow(screen, '.memory-row')
  // The ids are built anew only with new items. The pressed tab is looked up at the time of the
  // call, so it is the one that is active then.
  const rowFocus = useRowFocus(
    useMemo(() => items?.map(rowId) ?? [], [items]),
    { home: () => tabs.current?.querySelector<HTMLElement>('[aria-pressed=true]') },
  )
  // MemoryTable and MemoryRow are memoized and take this object as a prop. A new one with each
  // render would draw up to a thousand rows for a single typed letter.
  const on = useSteady<MemoryRowActions>({
    row: rowFocus.row,
    openMenu,
    confirm,
    drop: (item) => change(item, memory.drop),
    edit: editor.open,
    type: editor.type,
    save,
    cancel: editor.close,
  })

  // A failed write hides a failed load, as there is one note for both.
  const problem = message || memory.failure
  const retry = () => {
    // The message of the last write would otherwise stay in front after a reload that went well.
    clear()
    requestMemoryReload()
  }
  return (
    <>
      <div ref={screen} className="steady-list" {...useDoubleClicks()}>
        <ViewHeader
          title="Memory"
          meta={metaOf(memory, problem)}
          metaMore="Nothing is inferred twice: if you correct an entry, the correction becomes the record."
        />
        {problem && (
          <ErrorNote stays>
            {problem} <Button onClick={retry}>Retry loading Memory</Button>
          </ErrorNote>
        )}
        <div ref={tabs}>
          <Tabs
            tabs={MEMORY_TABS.map((each) => ({ ...each, count: countOf(each.id, counts) }))}
            active={tab}
            onSelect={memory.choose}
          />
        </div>
        {items?.length === 0 && counts && <EmptyState {...emptyWords(tab, counts)} />}
        {items && items.length > 0 && (
          <>
            <MemoryTable items={items} editor={editor.editor} on={on} />
            <MemoryFoot remaining={countOf(tab, counts) - items.length} onLoadMore={memory.loadMore} />
          </>
        )}
      </div>
      {menu.overlays}
    </>
  )
}

/**
 * With 200 of 1,400 loaded, 3 of them unconfirmed, it begins "200 of 1,400 shown · 3 awaiting
 * you". Without items it tells a failed load from one that is still running.
 */
function metaOf({ tab, items, counts }: MemoryAccess, problem: string): string {
  if (!items) return problem ? 'could not load memory' : 'loading'
  // Counted among the loaded items, not taken from the counts of the store. At 0 the part below is
  // false and gets filtered out.
  const waiting = items.filter(({ confirmed }) => !confirmed).length
  return [
    `${items.length.toLocaleString()} of ${countOf(tab, counts).toLocaleString()} shown`,
    waiting > 0 && `${waiting.toLocaleString()} awaiting you`,
    'sources shown',
    'edits and deletions apply immediately',
  ]
    .filter(Boolean)
    .join(' · ')
}
