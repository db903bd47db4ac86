import type { WebhookCredential } from './credential.ts'
import { SERVICE_NAMES } from './credential.ts'

interface OfficialWebhooks {
  /** The first is named to the user. */
  readonly hosts: readonly string[]
  readonly path: RegExp
}

const OFFICIAL: Readonly<Record<WebhookCredential['kind'], OfficialWebhooks>> = {
  discord: { hosts: ['discord.com', 'discordapp.com'], path: /^\/api\/webhooks\/\d+\/[\w.-]+\/?$/ },
  slack: {
    hosts: ['hooks.slack.com', 'hooks.slack-gov.com'],
    path: /^\/services\/[A-Za-z\d]+\/[A-Za-z\d]+\/[A-Za-z\d]+\/?$/,
  },
}

/** The address as it is called. Alerts go to the services themselves, and to no address that only looks like theirs. */
export function validateWebhookUrl(kind: WebhookCredential['kind'], value: string): string {
  const service = SERVICE_NAMES[kind]
  const { hosts, path } = OFFICIAL[kind]
  const url = URL.parse(value.trim())
  if (!url) throw new Error(`Enter the complete ${service} incoming webhook URL.`)
  if (url.protocol !== 'https:' || url.username || url.password || url.search || url.hash) {
    throw new Error(`${service} webhooks must be an unmodified HTTPS URL.`)
  }
  if (!hosts.includes(url.hostname) || !path.test(url.pathname)) {
    throw new Error(`Use an official ${service} incoming webhook URL from ${hosts[0]}.`)
  }
  return url.href
}
