/*
 * Answers the page's calls about threads, tasks and agent failures from memory. A reversible
 * change stores a closure in `journal` under a fresh id and returns that id, which `undoAction`
 * later takes to run the closure. Failures are kept apart, newest first: `fail` adds to them,
 * while a retry or a dismissal takes them out. It is all module state, so a reload of the page
 * starts afresh.
 */
import type { Answers } from '@tolvane/testkit/page/fake-bridge.ts'
import type { AgentFailureIncidentView, AgentFailureView, TaskerOutcome } from '#shared/views/agent-runs.ts'

const READING_MS = 3000

/** Threads that the user has closed, snoozed or hidden on the kit page. */
export const away = new Set<string>()
/** Ways back, by the journal's entry. */
const journal = new Map<string, () => void>()
/**
 * Replaced whole and never changed in place, so a list that `agentFailureHistory` has handed out
 * stays as it was.
 */
let failures: readonly AgentFailureIncidentView[] = []

const SPENT: AgentFailureView = {
  category: 'quota',
  targetIds: [],
  attempted: 1,
  providerWide: true,
  transient: false,
  message: 'Provider usage is exhausted. Work already finished was kept; remaining items were not attempted.',
}

/** What the background process does with threads and tasks, as far as a row's menu can tell. */
export const changeAnswers = {
  completeThread: takeAway,
  snoozeThread: takeAway,
  setThreadHidden: takeAway,
  markThreadUnread: () => journalled(() => {}),
  // The exact title picks the outcome: `fail` throws, `gone` gives null, and any other gives an id
  // whose undo changes nothing.
  createTask: ({ title }) => {
    if (title === 'fail') throw new Error('The local store is busy. Try again.')
    return title === 'gone' ? null : journalled(() => {})
  },
  // The entry goes once it has run, so a second undo with the same id, like one with an unknown
  // id, does nothing.
  undoAction(actionId) {
    journal.get(actionId)?.()
    journal.delete(actionId)
  },
  /** The first mail has two commitments, the second none, and then the quota is spent. */
  async extractTasks(threadId) {
    await wait(READING_MS)
    const pass = { scanned: 1, declined: 0, failed: 0, attempted: 1, costCents: null, durationMs: READING_MS }
    // The count runs over all calls, whichever thread is asked for: they find 2, then 0, then
    // undefined. The check is against undefined because 0 is a result too.
    const found = [2, 0][threadsRead++]
    if (found !== undefined) return { ...pass, created: found, failures: [], limitReached: false }
    fail(threadId)
    return { ...pass, created: 0, failures: [SPENT], limitReached: true } satisfies TaskerOutcome
  },
  agentFailureHistory: () => failures,
  async retryFailedItems() {
    await wait(READING_MS)
    failures = []
    return { completed: 1, failed: 0, untouched: 0 }
  },
  dismissAgentFailure(id) {
    failures = failures.filter((failure) => failure.id !== id)
  },
  checkAiProvider: () => ({ ok: true, message: 'Codex completed a four-item synthetic batch.' }),
} satisfies Answers

let threadsRead = 0

function takeAway(threadId: string): string {
  away.add(threadId)
  return journalled(() => away.delete(threadId))
}

function journalled(wayBack: () => void): string {
  const id = crypto.randomUUID()
  journal.set(id, wayBack)
  return id
}

export function fail(...targetIds: readonly string[]): void {
  const now = new Date().toISOString()
  const how = { trigger: 'you', mode: 'explicit', forceDraft: false, provider: 'codex-cli', category: 'quota' } as const
  // Expects at least one id, of which one counts as attempted: three ids give `untouched` 2.
  const counts = { attempted: 1, untouched: targetIds.length - 1, occurrences: failures.length + 1 }
  const when = { firstAt: now, lastAt: now, resolvedAt: null }
  failures = [{ id: crypto.randomUUID(), agent: 'tasker', targetIds, ...how, ...counts, ...when }, ...failures]
}

function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms))
}
