import type { MailLocationView } from '#shared/views/mailbox.ts'

export type LocationNoun = 'folder' | 'label'

/** A name may come again further down, and a virtual location holds no mail that a new one could be mistaken for. */
export function topLevelLocationNames(
  locations: readonly Pick<MailLocationView, 'displayName' | 'parentId' | 'kind'>[],
): string[] {
  const topLevel = locations.filter(({ parentId, kind }) => !parentId && kind !== 'virtual')
  return topLevel.map(({ displayName }) => displayName)
}

/** Why a location at the top level can't have that name. */
export function locationNameProblem(name: string, existing: readonly string[], noun: LocationNoun): string | null {
  const wanted = name.trim()
  if (wanted === '') return `Enter a name for the ${noun}.`
  if (/[/\\]/.test(wanted)) return `A ${noun} name cannot contain / or \\.` // Gmail would make it a label within a label
  const isTaken = existing.some((other) => comparable(other) === comparable(wanted))
  return isTaken ? `A ${noun} named “${wanted}” already exists.` : null
}

function comparable(name: string): string {
  return name.trim().toLocaleLowerCase()
}
