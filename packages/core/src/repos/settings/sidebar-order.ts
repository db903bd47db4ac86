import type { Db } from '../../db/store.ts'

/** The ids with one of them at another index, counted without it. An index beyond either end means that end. */
export function movedTo(ids: readonly string[], id: string, index: number): string[] {
  const others = ids.filter((other) => other !== id)
  return others.toSpliced(Math.max(0, index), 0, id)
}

export function sectionIds(db: Db): string[] {
  return db.prepare<[], string>('SELECT id FROM sidebar_section ORDER BY position, id').pluck().all()
}

export function itemIds(db: Db, sectionId: string): string[] {
  const items = db.prepare<[string], string>('SELECT id FROM sidebar_item WHERE section_id = ? ORDER BY position, id')
  return items.pluck().all(sectionId)
}

/** Numbers the sections from 0. Without an order of its own it closes the gaps in the present one. */
export function orderSections(db: Db, ids = sectionIds(db)): void {
  const place = db.prepare('UPDATE sidebar_section SET position = ? WHERE id = ?')
  for (const [position, id] of ids.entries()) place.run(position, id)
}

/** As `orderSections`, for the rows of a section. */
export function orderItems(db: Db, sectionId: string, ids = itemIds(db, sectionId)): void {
  const place = db.prepare('UPDATE sidebar_item SET section_id = ?, position = ? WHERE id = ?')
  for (const [position, id] of ids.entries()) place.run(sectionId, position, id)
}
