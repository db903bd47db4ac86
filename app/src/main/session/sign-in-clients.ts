import { GmailAuth } from '@tolvane/gmail/gmail-auth.ts'
import { GraphAuth } from '@tolvane/graph/graph-auth.ts'
import { googleConfig, graphConfig } from '../configuration/config.ts'
import type { Outside } from '../outside.ts'
import type { Secrets } from '../secrets/secrets.ts'

/** Null while the ids of a provider are not configured. */
export interface SignInClients {
  readonly auth: GraphAuth | null
  readonly google: GmailAuth | null
}

export function buildGraphAuth({ desktop, fetch, clock }: Outside, secrets: Secrets): GraphAuth | null {
  const config = graphConfig()
  const openBrowser = (url: string) => desktop.openLink(url)
  return config && new GraphAuth({ ...config, store: secrets.msalCacheStore(), fetch, clock, openBrowser })
}

export function buildGmailAuth({ desktop, fetch }: Outside, secrets: Secrets): GmailAuth | null {
  const config = googleConfig()
  const openBrowser = (url: string) => desktop.openLink(url)
  return config && new GmailAuth({ ...config, store: secrets.googleCacheStore(), fetch, openBrowser })
}
