import type { Db } from '../../db/store.ts'
import { DRAFTS_ITEM } from './sidebar-layout.ts'
import { itemIds, orderItems, orderSections } from './sidebar-order.ts'

interface SidebarBackfill {
  /** The setting that says "1" once the change has been made. */
  readonly flag: string
  readonly apply: (db: Db) => void
}

/**
 * What brings a sidebar that an earlier version set up to date, each once. Only what stands as it was shipped is
 * changed: a row that the user has renamed is theirs.
 */
export const SIDEBAR_BACKFILLS: readonly SidebarBackfill[] = [
  { flag: 'sidebar.backfill.system-footer', apply: removeSystemItems },
  {
    flag: 'sidebar.backfill.navigation-v2',
    apply: (db) =>
      db.exec(`
        UPDATE sidebar_section SET title = 'Triage queues' WHERE id = 'awaiting' AND title = 'Awaiting me';
        UPDATE sidebar_item SET label = 'Needs decision' WHERE id = 'a-dec' AND label = 'Decisions';
        UPDATE sidebar_item SET view = 'mail' WHERE view IS NULL;
      `),
  },
  {
    flag: 'sidebar.backfill.calendar-label',
    apply: (db) => db.exec(`UPDATE sidebar_item SET label = 'Calendar' WHERE id = 'cal' AND label = 'Due dates'`),
  },
  {
    flag: 'sidebar.backfill.mail-mirror-label',
    apply: (db) => db.exec(`UPDATE sidebar_item SET label = 'Mail mirror' WHERE id = 'mail' AND label = 'All mail'`),
  },
  { flag: 'sidebar.backfill.drafts', apply: addDraftsItem },
]

/** The sidebar's footer has fixed links to these views. A row that the user added has an id of another form. */
function removeSystemItems(db: Db): void {
  const removed = db.prepare<[], string>(`
    DELETE FROM sidebar_item
     WHERE id IN ('agents', 'memory', 'log', 'settings', 'setup') AND view = id
    RETURNING section_id
  `)
  for (const sectionId of new Set(removed.pluck().all())) orderItems(db, sectionId)
  if (itemIds(db, 'system').length === 0) db.exec(`DELETE FROM sidebar_section WHERE id = 'system'`)
  orderSections(db)
}

/** Puts the row behind Triage, or at the end when the user has moved Triage elsewhere. */
function addDraftsItem(db: Db): void {
  const wanted = db.prepare(`
    SELECT 1 FROM sidebar_section
     WHERE id = 'views' AND NOT EXISTS (SELECT 1 FROM sidebar_item WHERE id = 'drafts')
  `)
  if (!wanted.get()) return
  const behindTriage = db
    .prepare<[], number>(`SELECT position + 1 FROM sidebar_item WHERE id = 'triage' AND section_id = 'views'`)
    .pluck()
    .get()
  const position = behindTriage ?? 999
  db.prepare(`UPDATE sidebar_item SET position = position + 1 WHERE section_id = 'views' AND position >= ?`).run(
    position,
  )
  const { id, label, view, dot } = DRAFTS_ITEM
  db.prepare(
    `INSERT INTO sidebar_item (id, section_id, label, position, view, dot) VALUES (?, 'views', ?, ?, ?, ?)`,
  ).run(id, label, position, view, dot)
}
