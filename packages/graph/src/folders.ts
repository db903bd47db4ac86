import type { FolderInfo, ProviderLocation } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphFolder, GraphPage } from './graph-records.ts'

const FOLDER_SELECT = 'id,displayName,parentFolderId,childFolderCount,totalItemCount,unreadItemCount,wellKnownName'

const WATCHED_WELL_KNOWN = ['inbox', 'sentitems', 'archive']
const PROTECTED_WELL_KNOWN = ['sentitems', 'drafts', 'deleteditems', 'junkemail', 'outbox']
const LOCATION_WELL_KNOWN = [...new Set([...WATCHED_WELL_KNOWN, ...PROTECTED_WELL_KNOWN])]

/** The folders that a mailbox is synced by. */
export async function listFolders(client: GraphClient): Promise<FolderInfo[]> {
  const listed = await folderPage(client, '/me/mailFolders', 100)
  const wellKnown = await resolveWellKnownFolders(client, WATCHED_WELL_KNOWN)
  const listedIds = new Set(listed.map((folder) => folder.id))
  // One page is read, and the Inbox may lie beyond it.
  const missed = [...wellKnown.values()].filter((folder) => !listedIds.has(folder.id))
  return [...listed, ...missed].map((folder) => {
    const role = roleOf(folder, wellKnown)
    return { id: folder.id, displayName: nameOf(folder), wellKnown: role, watched: isWatched(role) }
  })
}

/** The folder tree, every parent before its children. */
export async function listLocations(client: GraphClient): Promise<ProviderLocation[]> {
  const locations: ProviderLocation[] = []
  const topLevel = await folderPage(client, '/me/mailFolders', 200)
  const wellKnown = await resolveWellKnownFolders(client, LOCATION_WELL_KNOWN)
  const visit = async (folders: readonly GraphFolder[], parentRemoteId?: string) => {
    for (const folder of folders) {
      const role = roleOf(folder, wellKnown)
      locations.push({
        remoteId: folder.id,
        displayName: nameOf(folder),
        kind: 'folder',
        parentRemoteId,
        systemRole: role,
        watched: isWatched(role),
        canMoveTo: !PROTECTED_WELL_KNOWN.includes(role?.toLowerCase() ?? ''),
      })
      if (!folder.childFolderCount) continue
      await visit(
        await folderPage(client, `/me/mailFolders/${encodeURIComponent(folder.id)}/childFolders`, 200),
        folder.id,
      )
    }
  }
  await visit(topLevel)
  return locations
}

/** Makes a top-level folder. */
export async function createLocation(client: GraphClient, displayName: string): Promise<ProviderLocation> {
  const name = displayName.trim()
  if (name === '' || /[\r\n]/.test(name)) throw new Error('Folder name is required.')
  const folder = await client.postOnce<GraphFolder>('/me/mailFolders', { displayName: name, isHidden: false })
  if (!folder) throw new Error('Outlook did not answer with the new folder.')
  return {
    remoteId: folder.id,
    displayName: folder.displayName || name,
    kind: 'folder',
    watched: false,
    canMoveTo: true,
  }
}

async function folderPage(client: GraphClient, path: string, size: number): Promise<readonly GraphFolder[]> {
  const page = await client.get<GraphPage<GraphFolder>>(`${path}?$top=${size}&$select=${FOLDER_SELECT}`)
  return page?.value ?? []
}

/** A well-known folder under the name that the provider knows it by. */
type WellKnownFolder = GraphFolder & { readonly role: string }

/** Gives them by id. Only their paths tell them: names follow the mailbox's language, and lists may not mark them. */
async function resolveWellKnownFolders(client: GraphClient, roles: readonly string[]) {
  const folders = await Promise.all(roles.map((role) => wellKnownFolder(client, role)))
  return new Map(folders.flatMap((folder) => (folder ? [[folder.id, folder] as const] : [])))
}

async function wellKnownFolder(client: GraphClient, role: string): Promise<WellKnownFolder | null> {
  try {
    const folder = await client.get<GraphFolder>(`/me/mailFolders/${role}?$select=id,displayName,wellKnownName`)
    return folder?.id ? { ...folder, role } : null
  } catch (error) {
    // Without an answer we can't tell. An Inbox taken for any folder would be stored as one not to watch, for good.
    if (!(error instanceof GraphError) || error.isTransient) throw error
    if (error.status !== 404) console.warn(`[graph] could not resolve the ${role} folder:`, error)
    return null
  }
}

function roleOf(folder: GraphFolder, wellKnown: ReadonlyMap<string, WellKnownFolder>): string | undefined {
  return wellKnown.get(folder.id)?.role || folder.wellKnownName || undefined
}

const nameOf = (folder: GraphFolder) => folder.displayName || '(unnamed)'

const isWatched = (role: string | undefined) => role !== undefined && WATCHED_WELL_KNOWN.includes(role)
