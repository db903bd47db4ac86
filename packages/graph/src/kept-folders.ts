import { folderRoles } from './folders.ts'
import type { GraphClient } from './graph-client.ts'
import type { GraphFolder } from './graph-records.ts'
import { folderPath, ifThere } from './graph-requests.ts'

/** Whether mail in that folder belongs to the mailbox. Else it is junk, or the user has thrown it away. */
export type IsKept = (folderId: string) => Promise<boolean>

const ROOT = 'msgfolderroot'
const DISCARDED_ROLES = ['deleteditems', 'junkemail']
const USUAL_ROLES = ['inbox', 'sentitems', 'archive', 'drafts']

/** Tells mail that the user keeps from mail that is on its way out. */
export class KeptFolders {
  readonly #client: GraphClient
  #roles: Promise<ReadonlyMap<string, string>> | null = null

  constructor(client: GraphClient) {
    this.#client = client
  }

  /** For one piece of work. Later the user may have thrown a folder away, or taken it back. */
  look(): IsKept {
    const known = new Map<string, Promise<boolean>>()
    const isKept: IsKept = async (id) => {
      const role = (await this.#rolesOnce()).get(id)
      if (role !== undefined) return !DISCARDED_ROLES.includes(role)
      const answer = known.get(id) ?? this.#parentOf(id).then((parent) => parent !== null && isKept(parent))
      known.set(id, answer)
      return answer
    }
    return isKept
  }

  /** Null for what doesn't lie among the user's folders: mail that was deleted for good stays readable for some weeks. */
  async #parentOf(id: string): Promise<string | null> {
    const path = `${folderPath(id)}?$select=id,parentFolderId`
    const { parentFolderId } = (await ifThere(this.#client.get<GraphFolder>(path))) ?? {}
    return parentFolderId && parentFolderId !== id ? parentFolderId : null
  }

  /** These folders never change. */
  #rolesOnce(): Promise<ReadonlyMap<string, string>> {
    this.#roles ??= this.#readRoles().catch((error) => {
      this.#roles = null
      throw error
    })
    return this.#roles
  }

  async #readRoles(): Promise<ReadonlyMap<string, string>> {
    const roles = await folderRoles(this.#client, [ROOT, ...DISCARDED_ROLES, ...USUAL_ROLES])
    if ([...roles.values()].includes(ROOT)) return roles
    throw new Error('Outlook did not say where its folders begin.') // all mail would pass for thrown away
  }
}
