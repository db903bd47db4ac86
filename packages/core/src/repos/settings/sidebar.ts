import type { Db } from '../../db/store.ts'
import type { SettingsRepo } from './settings.ts'
import { SIDEBAR_BACKFILLS } from './sidebar-backfills.ts'
import { DEFAULT_LAYOUT, type SidebarItem, type SidebarSection, type SidebarSortMode } from './sidebar-layout.ts'
import { itemIds, movedTo, orderItems, orderSections, sectionIds } from './sidebar-order.ts'

/** What is left out stays as it is. */
export interface SidebarSectionPatch {
  readonly title?: string
  readonly collapsed?: boolean
  readonly sortMode?: SidebarSortMode
}

/**
 * The main window's sidebar as the user has arranged it. A window may show an older one: what names a row or a section
 * that is gone changes nothing.
 */
export class SidebarRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Only a store without any section is seeded: an arrangement that the user has emptied is theirs too. */
  ensureSeeded(): void {
    if (sectionIds(this.#db).length === 0) this.#seed()
  }

  ensureBackfilled(settings: SettingsRepo): void {
    for (const { flag, apply } of SIDEBAR_BACKFILLS) {
      if (settings.raw(flag) === '1') continue
      settings.setRaw(flag, '1') // first: a change that fails must not stop every later start
      this.#db.transaction(apply)(this.#db)
    }
  }

  reset(): void {
    this.#db.transaction(() => {
      this.#db.exec('DELETE FROM sidebar_section') // with their rows
      this.#seed()
    })()
  }

  layout(): SidebarSection[] {
    const sections = this.#db.prepare<[], Omit<SidebarSection, 'items'>>(`
      SELECT id, title, position, collapsed, small, sort_mode AS sortMode FROM sidebar_section ORDER BY position, id
    `)
    const items = this.#db.prepare<[], SidebarItem>(`
      SELECT id, section_id AS sectionId, label, position, view, focus, dot, meta, hidden
        FROM sidebar_item
       ORDER BY position, id
    `)
    const bySection = Map.groupBy(items.all(), ({ sectionId }) => sectionId)
    return sections.all().map((section) => ({ ...section, items: bySection.get(section.id) ?? [] }))
  }

  /** The index counts without the moved row. */
  moveItem(itemId: string, toSectionId: string, toIndex: number): void {
    this.#db.transaction(() => {
      const fromSectionId = this.#sectionOf(itemId)
      if (fromSectionId === null || !sectionIds(this.#db).includes(toSectionId)) return
      orderItems(this.#db, toSectionId, movedTo(itemIds(this.#db, toSectionId), itemId, toIndex))
      orderItems(this.#db, fromSectionId)
    })()
  }

  /** Puts a section in the place of another one, which makes room towards where the first one stood. */
  moveSection(fromId: string, toId: string): void {
    this.#db.transaction(() => {
      const ids = sectionIds(this.#db)
      if (!ids.includes(fromId) || !ids.includes(toId)) return
      orderSections(this.#db, movedTo(ids, fromId, ids.indexOf(toId)))
    })()
  }

  patchSection(sectionId: string, { title, collapsed, sortMode }: SidebarSectionPatch): void {
    const patch = this.#db.prepare(`
      UPDATE sidebar_section
         SET title = coalesce(?, title), collapsed = coalesce(?, collapsed), sort_mode = coalesce(?, sort_mode)
       WHERE id = ?
    `)
    patch.run(title ?? null, collapsed === undefined ? null : Number(collapsed), sortMode ?? null, sectionId)
  }

  toggleHidden(itemId: string): void {
    this.#db.prepare('UPDATE sidebar_item SET hidden = 1 - hidden WHERE id = ?').run(itemId)
  }

  /** Shows every row of the section. */
  restoreHidden(sectionId: string): void {
    this.#db.prepare('UPDATE sidebar_item SET hidden = 0 WHERE section_id = ?').run(sectionId)
  }

  /** Adds a row that opens the mail mirror at the end of the section, and returns its id. */
  addItem(sectionId: string, label = 'Mail mirror shortcut'): string {
    const { count, end } = this.#db
      .prepare('SELECT count(*) AS count, coalesce(max(position) + 1, 0) AS end FROM sidebar_item WHERE section_id = ?')
      .get(sectionId) as { count: number; end: number } // an aggregate always has its one row
    const id = `${sectionId}-${Date.now().toString(36)}-${count + 1}`
    this.#db
      .prepare(
        `INSERT INTO sidebar_item (id, section_id, label, position, view, dot) VALUES (?, ?, ?, ?, 'mail', 'muted')`,
      )
      .run(id, sectionId, label, end)
    return id
  }

  renameItem(itemId: string, label: string): void {
    this.#db.prepare('UPDATE sidebar_item SET label = ? WHERE id = ?').run(label, itemId)
  }

  removeItem(itemId: string): void {
    this.#db.transaction(() => {
      const sectionId = this.#sectionOf(itemId)
      if (sectionId === null) return
      this.#db.prepare('DELETE FROM sidebar_item WHERE id = ?').run(itemId)
      orderItems(this.#db, sectionId)
    })()
  }

  /** Adds an empty section at the end, and returns its id. */
  addSection(title = 'New section'): string {
    const count = sectionIds(this.#db).length
    const id = `sec-${Date.now().toString(36)}-${count}`
    this.#db.prepare('INSERT INTO sidebar_section (id, title, position) VALUES (?, ?, ?)').run(id, title, count)
    return id
  }

  /** Its rows go with it. */
  removeSection(sectionId: string): void {
    this.#db.transaction(() => {
      this.#db.prepare('DELETE FROM sidebar_section WHERE id = ?').run(sectionId)
      orderSections(this.#db)
    })()
  }

  #seed(): void {
    const insertSection = this.#db.prepare(
      'INSERT INTO sidebar_section (id, title, position, small) VALUES (?, ?, ?, ?)',
    )
    const insertItem = this.#db.prepare(`
      INSERT INTO sidebar_item (id, section_id, label, position, view, focus, dot) VALUES (?, ?, ?, ?, ?, ?, ?)
    `)
    this.#db.transaction(() => {
      for (const [place, section] of DEFAULT_LAYOUT.entries()) {
        insertSection.run(section.id, section.title, place, section.small)
        for (const [position, { id, label, view, focus = null, dot = null }] of section.items.entries()) {
          insertItem.run(id, section.id, label, position, view, focus, dot)
        }
      }
    })()
  }

  #sectionOf(itemId: string): string | null {
    const section = this.#db.prepare<[string], string>('SELECT section_id FROM sidebar_item WHERE id = ?')
    return section.pluck().get(itemId) ?? null
  }
}
