/*
 * Sets the Drafter or the Tasker to work on one thread or several, and puts what came of it into
 * words. Both entry points go through `runAgent`, which asks thread by thread, gathers the reports
 * and counts, and lets `menuLoop` decide when to stop. The words come from `WORK`, where each
 * agent has its own call and sentences. For a single thread a rejected call becomes an error
 * result, while for several it reaches the caller.
 */
import { namedTasks } from '#shared/text/named-tasks.ts'
import type { DraftingOutcome, MailAgent } from '../agents/drafting-words.ts'
import { plural } from '../components/plural.ts'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import { sendWindowEvent } from '../window/window-events.ts'
import { type MenuLoop, type MenuPassReport, menuLoop, menuLoopFailure } from './menu-loop.ts'

// The agents that can be set to work on named threads, and what is said of their work.

interface AgentWork {
  readonly ask: (threadId: string) => Promise<AgentAnswer>
  readonly workingOn: (place: number, count: number) => string
  /** For one thread, beside its row or in the reader. */
  readonly result: (made: number, meta: string, standing: readonly string[]) => AgentResult
  /** For several. */
  readonly summary: (made: number, meta: string, standing: readonly string[]) => string
  /** That it made nothing is a failure, and nothing says why. */
  readonly nothingMade?: string
  /**
   * Ends in a colon and a space, since `askAgent` puts the reason straight after it. Only a
   * rejected call uses it.
   */
  readonly couldNot: string
}

/**
 * Brings the different reports of the agents into one shape, so that `runAgent` can add them up
 * without knowing which agent it runs.
 */
interface AgentAnswer {
  readonly report: MenuPassReport
  readonly made: number
  /** The titles of the tasks that were there already. */
  readonly standing?: readonly string[]
}

export interface AgentResult {
  readonly state: DraftingOutcome
  readonly message: string
}

const WORK: Readonly<Record<MailAgent, AgentWork>> = {
  drafter: {
    async ask(threadId) {
      const report = await window.tolvane.draftReply(threadId)
      return { report, made: report.drafted }
    },
    workingOn: (place, count) => (count === 1 ? 'Writing a reply…' : `Writing replies… ${place} of ${count}`),
    result: (_made, meta) => ({ state: 'success', message: `Draft ready${meta} · nothing sent` }),
    summary: (made, meta) =>
      `Drafted ${plural(made, 'thread')}, all of them in the Board’s Drafted column${meta} · nothing sent`,
    nothingMade: 'The Drafter could not produce a usable reply draft. Try again.',
    couldNot: 'Could not prepare the reply: ',
  },
  tasker: {
    async ask(threadId) {
      const report = await window.tolvane.extractTasks(threadId)
      return { report, made: report.created, standing: report.standing }
    },
    workingOn: (place, count) =>
      count === 1 ? 'Reading the thread for commitments…' : `Reading for commitments… ${place} of ${count}`,
    // Finding nothing is neutral here, not an error. With none made and one task standing it reads
    // "No new commitments found", then the meta, then the task that is already there.
    result: (made, meta, standing) =>
      made > 0
        ? {
            state: 'success',
            message: `Found ${plural(made, 'commitment')}${meta} · added to Tasks${already(standing)}`,
          }
        : { state: 'neutral', message: `No ${newer(standing)}commitments found${meta}${already(standing)}` },
    summary: (made, meta, standing) =>
      made > 0
        ? `Found ${plural(made, 'commitment')} — they are in Tasks${meta}${already(standing)}`
        : `Read it and found no ${newer(standing)}commitment in it${meta}${already(standing)}`,
    couldNot: 'Could not find commitments: ',
  },
}

/**
 * The trailing space belongs to the word, so that the sentence closes up when nothing was
 * standing.
 */
function newer(standing: readonly string[]): string {
  return standing.length > 0 ? 'new ' : ''
}

function already(standing: readonly string[]): string {
  return standing.length > 0 ? ` · already in Tasks: ${namedTasks(standing)}` : ''
}

export function workingOn(agent: MailAgent, place: number, count: number): string {
  return WORK[agent].workingOn(place, count)
}

/** One thread. Never rejects: that it could not be asked is a result too. */
export async function askAgent(agent: MailAgent, threadId: string): Promise<AgentResult> {
  const work = WORK[agent]
  try {
    const { made, standing, loop, failure } = await runAgent(agent, [threadId])
    // A failure here is one that the reports tell of, with no call rejected. It takes the place of
    // the agent's own sentence, whatever was made.
    return failure === undefined ? work.result(made, loop.meta, standing) : { state: 'error', message: failure }
  } catch (error) {
    return { state: 'error', message: work.couldNot + ipcErrorMessage(error) }
  }
}

/**
 * Several threads, one after the other, as long as the provider answers. `onNext` hears which one begins. Rejects when a
 * call does.
 */
export async function askAgentAboutAll(
  agent: MailAgent,
  threadIds: readonly string[],
  onNext: (place: number) => void,
): Promise<{ readonly text: string; readonly remainingIds: readonly string[] }> {
  // Nothing is caught here: when a call rejects, the counts and reports gathered before it are
  // lost with the run, and the caller gets the error alone.
  const { made, standing, loop, failure } = await runAgent(agent, threadIds, onNext)
  return { text: failure ?? WORK[agent].summary(made, loop.meta, standing), remainingIds: loop.remainingIds }
}

interface AgentRun {
  readonly made: number
  readonly standing: readonly string[]
  readonly loop: MenuLoop
  readonly failure: string | undefined
}

/**
 * Asks strictly one after the other, because each report may end the run. Threads after that point
 * are not asked about, and `remainingIds` comes from the loop's last state.
 */
async function runAgent(agent: MailAgent, ids: readonly string[], onNext?: (place: number) => void): Promise<AgentRun> {
  const { ask, nothingMade } = WORK[agent]
  const reports: MenuPassReport[] = []
  const standing: string[] = []
  let made = 0
  for (const [index, id] of ids.entries()) {
    // Places count from 1 and are told before the call, so the first of six is heard as 1 while it
    // is still being worked on.
    onNext?.(index + 1)
    const pass = await ask(id)
    // Sent after each answer, not once at the end, so listeners hear of it while a long run goes
    // on. A call that rejects skips it.
    sendWindowEvent('tolvane:agent-failure-change')
    reports.push(pass.report)
    made += pass.made
    standing.push(...(pass.standing ?? []))
    if (menuLoop(ids, reports).stop) break
  }
  // Worked out anew after the loop, so that it also holds for an empty list, where no report was
  // ever pushed.
  const loop = menuLoop(ids, reports)
  // Only a run that made nothing hands over a reason: the loop's own first, then the agent's
  // `nothingMade`. The Tasker has none, so a thread without commitments gives `undefined` here,
  // while a Drafter without a draft gives its sentence.
  return { made, standing, loop, failure: menuLoopFailure(loop, made === 0 ? (loop.reason ?? nothingMade) : undefined) }
}
