/*
 * Joins the groups of handlers into the one object that answers the windows' calls. Each group is
 * built from the same services, so a change made through one call is seen by the others. A new
 * group has to be spread in here, or its calls have no handler.
 */
import type { Services } from '../boot.ts'
import { agentRunHandlers } from './agent-runs.ts'
import { agentHandlers } from './agents.ts'
import { backupHandlers } from './backup.ts'
import { chatHandlers } from './chat.ts'
import { composeHandlers } from './compose.ts'
import { connectionHandlers } from './connection.ts'
import { draftHandlers } from './drafts.ts'
import type { Handlers } from './handlers.ts'
import { mailboxHandlers } from './mailbox.ts'
import { memoryHandlers } from './memory.ts'
import { modelRouteHandlers } from './model-routes.ts'
import { settingsHandlers } from './settings.ts'
import { statusHandlers } from './status.ts'
import { taskHandlers } from './tasks.ts'
import { threadHandlers } from './threads.ts'
import { updateHandlers } from './updates.ts'

/** Each family has a file of its own. */
export function allHandlers(services: Services): Handlers {
  // Where two groups share a name, the later one silently replaces the earlier, so the order
  // matters as soon as names overlap.
  return {
    ...connectionHandlers(services),
    ...mailboxHandlers(services),
    ...composeHandlers(services),
    ...threadHandlers(services),
    ...taskHandlers(services),
    ...draftHandlers(services),
    ...chatHandlers(services),
    ...agentRunHandlers(services),
    ...modelRouteHandlers(services),
    ...agentHandlers(services),
    ...memoryHandlers(services),
    ...settingsHandlers(services),
    ...statusHandlers(services),
    ...updateHandlers(services),
    ...backupHandlers(services),
  }
}
