import type {
  CalendarEntryKind,
  CalendarEntryView,
  CalendarKindCounts,
  CalendarRangeView,
} from '#shared/views/calendar.ts'
import type { LocalDay } from '#shared/views/values.ts'

/** A task on its way to another day. */
export interface TaskMove {
  readonly entry: CalendarEntryView
  readonly day: LocalDay
  readonly dueAt: string
}

/** The range as it will be when the store has made the move. */
export function optimisticMove(range: CalendarRangeView, { entry, day, dueAt }: TaskMove): CalendarRangeView {
  const { id, kind } = entry
  const without = (list: readonly CalendarEntryView[]) => list.filter((each) => each.id !== id)
  const [entries, overdue, unscheduled] = [range.entries, range.overdue, range.unscheduled].map(without)
  const isShown = range.startDay <= day && day < range.endDay // the user may have gone on to another month
  const added = Number(isShown) - (range.entries.length - entries.length)
  const leftOverdue = overdue.length - range.overdue.length
  const leftUnscheduled = unscheduled.length - range.unscheduled.length
  return {
    ...range,
    entries: isShown ? withCard(entries, { ...entry, day, dueAt }) : entries,
    entriesTotal: Math.max(0, range.entriesTotal + added),
    entriesByKind: adjustKindCount(range.entriesByKind, kind, added),
    overdue,
    overdueTotal: Math.max(0, range.overdueTotal + leftOverdue),
    overdueByKind: adjustKindCount(range.overdueByKind, kind, leftOverdue),
    unscheduled,
    unscheduledTotal: Math.max(0, range.unscheduledTotal + leftUnscheduled),
    unscheduledByKind: adjustKindCount(range.unscheduledByKind, kind, leftUnscheduled),
  }
}

/** All others stay where they are: a card must not move because another one did. */
function withCard(entries: readonly CalendarEntryView[], card: CalendarEntryView): readonly CalendarEntryView[] {
  const place = entries.findIndex((other) => compareCards(card, other) < 0)
  return entries.toSpliced(place < 0 ? entries.length : place, 0, card)
}

const titles = new Intl.Collator()

function compareCards(a: CalendarEntryView, b: CalendarEntryView): number {
  return titles.compare(a.day ?? '', b.day ?? '') || titles.compare(a.title, b.title)
}

function adjustKindCount(counts: CalendarKindCounts, kind: CalendarEntryKind, amount: number): CalendarKindCounts {
  return { ...counts, [kind]: Math.max(0, counts[kind] + amount) }
}
