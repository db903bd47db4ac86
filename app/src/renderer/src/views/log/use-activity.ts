import { useState } from 'react'
import type { ActivityItem } from '#shared/views/activity.ts'
import { useLatest } from '../../hooks/use-latest.ts'
import { type Loaded, useLoaded } from '../../hooks/use-loaded.ts'
import { useChangesElsewhere } from '../../window/changes-elsewhere.ts'

export const ACTIVITY_PAGE = 200
export const MAX_ACTIVITY_LIMIT = 1000

/** Entries that others write push what is shown further down. Beyond this many it ends all the same. */
const MOST_KEPT = 5000

type Entries = readonly ActivityItem[]

export interface Activity {
  /** The newest first. Undefined until they have been read. */
  readonly entries: Entries | undefined
  /** Why the last read failed, or ''. */
  readonly failure: string
  readonly requestActivityReload: () => void
  /** Null where there is nothing older, or no more is shown. */
  readonly loadOlder: (() => void) | null
  /** Shows at once what has become of an entry, and reads again. */
  readonly amend: (id: string, change: Partial<ActivityItem>) => void
}

/** The journal's newest entries. Another `again` reads them once more. */
export function useActivity(again: number | undefined): Activity {
  const [limit, setLimit] = useState(ACTIVITY_PAGE)
  const request = [limit, again, useChangesElsewhere().count].join()
  const log: Loaded<Entries> = useLoaded('log', () => readActivity(limit, log.value ?? []), request)
  const latest = useLatest(log)
  const shown = log.value?.length ?? 0
  return {
    entries: log.value,
    failure: log.message,
    requestActivityReload: log.reload,
    loadOlder:
      shown >= limit && shown < MAX_ACTIVITY_LIMIT
        ? () => setLimit(Math.min(2 * Math.max(limit, shown), MAX_ACTIVITY_LIMIT))
        : null,
    amend(id, change) {
      const { value, take, reload } = latest.current ?? {}
      if (value) take?.(value.map((entry) => (entry.id === id ? { ...entry, ...change } : entry)))
      reload?.()
    },
  }
}

/**
 * What is shown stays, however many newer entries there are by now: in a list of fixed length an entry could leave while
 * somebody aims at its Undo.
 */
async function readActivity(limit: number, shown: Entries): Promise<Entries> {
  const known = new Map(shown.map((entry) => [entry.id, entry]))
  const read = (count: number) => window.tolvane.activity(Math.min(count, MAX_ACTIVITY_LIMIT))
  let newest = await read(Math.max(limit, shown.length))
  const isFollowed = known.size === 0 || newest.some(({ id }) => known.has(id))
  if (!isFollowed) newest = await read(MAX_ACTIVITY_LIMIT) // or entries would be missing between these and those below

  const last = known.get(newest.at(-1)?.id ?? '')
  const older = last ? shown.slice(shown.indexOf(last) + 1) : []
  return [...newest.map((entry) => unlessChanged(entry, known.get(entry.id))), ...older].slice(0, MOST_KEPT)
}

/** Each answer brings new records. With the old ones, the rows of what has not changed need not be drawn anew. */
function unlessChanged(entry: ActivityItem, before: ActivityItem | undefined): ActivityItem {
  return before?.undoneAt === entry.undoneAt && before?.verdict === entry.verdict ? (before ?? entry) : entry
}
