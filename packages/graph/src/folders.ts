import { isUnanswered } from '@tolvane/core/file-requests.ts'
import type { FolderInfo, ProviderLocation } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphFolder } from './graph-records.ts'
import { folderPath, wholeList } from './graph-requests.ts'

const WATCHED_ROLES = ['inbox', 'sentitems', 'archive']
const PROTECTED_ROLES = ['sentitems', 'drafts', 'deleteditems', 'junkemail', 'outbox']
const ALL_ROLES = [...new Set([...WATCHED_ROLES, ...PROTECTED_ROLES])]

/** The folders that a mailbox is synced by. */
export async function listFolders(client: GraphClient): Promise<FolderInfo[]> {
  const listed = await topFolders(client)
  const roles = await folderRoles(client, WATCHED_ROLES, folderIfTold)
  return listed.map((folder) => {
    const role = roles.get(folder.id)
    return { id: folder.id, displayName: nameOf(folder), wellKnown: role, watched: isWatched(role) }
  })
}

/** The folder tree, every parent before its children. What the user has deleted is no place any more. */
export async function listLocations(client: GraphClient): Promise<ProviderLocation[]> {
  const locations: ProviderLocation[] = []
  const topLevel = await topFolders(client)
  const roles = await folderRoles(client, ALL_ROLES, folderIfTold)
  const visit = async (folders: readonly GraphFolder[], parentRemoteId?: string) => {
    for (const folder of folders) {
      const role = roles.get(folder.id)
      locations.push({
        remoteId: folder.id,
        displayName: nameOf(folder),
        kind: 'folder',
        parentRemoteId,
        systemRole: role,
        watched: isWatched(role),
        canMoveTo: role === undefined || !PROTECTED_ROLES.includes(role),
      })
      if (folder.childFolderCount && role !== 'deleteditems')
        await visit(await childFolders(client, folder.id), folder.id)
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

/**
 * The roles by the folders' ids. Only the path of a role tells which folder has it: names follow the mailbox's language,
 * and the folders themselves don't say. A mailbox may lack some.
 */
export async function folderRoles(
  client: GraphClient,
  roles: readonly string[],
  find = folderWithRole,
): Promise<Map<string, string>> {
  const folders = await Promise.all(roles.map((role) => find(client, role)))
  return new Map(folders.flatMap((folder, index) => (folder ? [[folder.id, roles[index] as string] as const] : [])))
}

async function folderWithRole(client: GraphClient, role: string): Promise<GraphFolder | undefined> {
  try {
    return await client.get<GraphFolder>(`${folderPath(role)}?$select=id`)
  } catch (error) {
    const isMissing = error instanceof GraphError && error.status === 404 && !error.isTransient
    if (isMissing && role !== 'inbox') return undefined
    throw error
  }
}

/** One that Outlook won't tell is no reason to do without the others, but every mailbox has an Inbox. */
async function folderIfTold(client: GraphClient, role: string): Promise<GraphFolder | undefined> {
  try {
    return await folderWithRole(client, role)
  } catch (error) {
    // Without an answer we can't tell. A folder that is taken for any other would be stored as one not to watch.
    if (isUnanswered(error) || role === 'inbox') throw error
    console.warn(`[graph] could not resolve the ${role} folder:`, error)
    return undefined
  }
}

const FOLDER_QUERY = '$top=200&$select=id,displayName,childFolderCount'

/** An account without a mailbox fails here first. */
async function topFolders(client: GraphClient): Promise<GraphFolder[]> {
  try {
    return await wholeList<GraphFolder>(client, `/me/mailFolders?${FOLDER_QUERY}`)
  } catch (error) {
    if (
      !(error instanceof GraphError) ||
      !['MailboxNotEnabledForRESTAPI', 'ResourceNotFound'].includes(error.code ?? '')
    )
      throw error
    throw new Error(
      'This Microsoft account has no mailbox online. Sign in with the account that your mail belongs to.',
      {
        cause: error,
      },
    )
  }
}

function childFolders(client: GraphClient, id: string): Promise<GraphFolder[]> {
  return wholeList<GraphFolder>(client, `${folderPath(id)}/childFolders?${FOLDER_QUERY}`)
}

const nameOf = (folder: GraphFolder) => folder.displayName || '(unnamed)'

const isWatched = (role: string | undefined) => role !== undefined && WATCHED_ROLES.includes(role)
