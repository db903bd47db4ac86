import type { Learner } from '@tolvane/agents/learner/learner.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'

/** A batch can take a day, and waits for whoever asks. */
const ASK_EVERY_MS = 10 * 60_000
const OFFLINE_ASK_MS = 60_000

export interface LearningServices {
  readonly db: Db
  readonly learner: Learner
  readonly desktop: { isOnline(): boolean }
}

/** Reading the history goes on where the last process stopped, also while nobody looks at Setup. */
export async function goOnLearning(services: LearningServices, clock: Clock): Promise<void> {
  const { db, learner, desktop } = services
  if (!db.open) return
  const isOnline = desktop.isOnline()
  if (isOnline) await learner.poll().catch((error) => console.error('[learner] not continued:', loggableError(error)))
  clock.after(isOnline ? ASK_EVERY_MS : OFFLINE_ASK_MS, () => void goOnLearning(services, clock))
}
