/*
 * Answers what the application can say about itself: the state of its store, its version and
 * build, and where its settings and log files lie. The figures are read from the services anew at
 * each call, and nothing is kept between calls.
 */
import { localDay } from '@tolvane/core/days.ts'
import { schemaVersion } from '@tolvane/core/db/store.ts'
import type { StatusCalls } from '#shared/bridge.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { Services } from '../boot.ts'
import { readBuildIdentity } from '../configuration/build-info.ts'
import { ensureEnvTemplate, envPath } from '../configuration/env-file.ts'
import { logFilePath } from '../log/log.ts'
import type { Handlers } from './handlers.ts'

/**
 * The part of StatusCalls answered here. A call added to StatusCalls is not asked for here until
 * it is named in this list.
 */
type Answered = Pick<StatusCalls, 'storeStatus' | 'appInfo' | 'revealEnvFile' | 'revealLogFile'>

export function statusHandlers(services: Services): Handlers<Answered> {
  const { desktop } = services
  return {
    storeStatus: () => storeStatus(services),
    appInfo: () => ({
      version: desktop.version,
      platform: process.platform,
      runtimeVersion: process.versions.node,
      ...readBuildIdentity(desktop.path('app')),
    }),
    revealEnvFile: async () => {
      // The file must exist before the file manager is asked to show it.
      ensureEnvTemplate(desktop)
      await desktop.showFile(envPath(desktop))
    },
    revealLogFile: () => desktop.showFile(logFilePath(desktop)),
  }
}

/**
 * Today is the user's local day, so the count of actions starts again at local midnight. The
 * message count includes hidden mail.
 */
function storeStatus({ db, journal, accounts, mail, secrets }: Services): StoreStatus {
  return {
    schemaVersion: schemaVersion(db),
    dbPath: secrets.storeDbPath(),
    keyCustody: secrets.keyCustody(),
    actionsToday: journal.countsForDay(localDay(new Date())),
    sideEffectCount: journal.countWithSideEffects(),
    accountCount: accounts.all().length,
    messageCount: mail.recentMailCount({ includeHidden: true }),
    threadCounts: mail.trackedCounts(),
    mailCounts: mail.messageCountsByTracked(),
    unreviewed: mail.unclassifiedCount(),
  }
}
