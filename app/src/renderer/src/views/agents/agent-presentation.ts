/** Every agent that has settings, in the order in which they are shown. */
export const AGENT_IDS = ['reviewer', 'sorter', 'tasker', 'drafter', 'chaser', 'vesk'] as const
/**
 * The union of the six ids above, thanks to `as const`. An id added there is a type error in
 * `AGENT_PRESENTATION` until it has its words.
 */
export type AgentId = (typeof AGENT_IDS)[number]

/** Those of them that work one after the other, unasked. */
export const PIPELINE_STEPS = 5

/** Where an agent's work is seen. */
export type AgentDestination = 'mail' | 'triage' | 'tasks' | 'log'

/** An agent in words. */
export interface AgentPresentation {
  /**
   * Written out rather than derived from the id, and shown on the card.
   */
  readonly name: string
  /** Beyond `PIPELINE_STEPS` it is no step, but answers the user. */
  readonly step: number
  /**
   * One sentence for the card, where the agent is chosen.
   */
  readonly tagline: string
  /**
   * Names the place that `destination` leads to. Nothing ties the two together, so they have to be
   * changed as a pair: “Open Tasks” goes with `tasks`.
   */
  readonly actionLabel: string
  readonly destination: AgentDestination
  /**
   * Also used within a sentence: `agentCardSummary` puts it in lower case between a count and
   * “today”, so 4 and “Reviewed” give “4 reviewed today”. It has to be a word that fits there.
   */
  readonly processedLabel: string
  /**
   * What it counts differs: for the Reviewer it is what is left to the user, for the others what
   * they have done or made.
   */
  readonly outputLabel: string
  /**
   * Follows a count in lower case on the card, as in “12 waiting to be reviewed”. The one for Vesk
   * is a whole statement and suits only a count of zero, for which the card doesn't use it.
   */
  readonly queueLabel: string
  /**
   * A phrase without a full stop, like `creates`; `safeguard` and `confidenceBehavior` are full
   * sentences.
   */
  readonly startsWith: string
  readonly creates: string
  readonly safeguard: string
  /**
   * Says what becomes of work that scores below the agent's threshold, which differs by agent: the
   * Reviewer holds it for the user, the Sorter leaves it unfiled, the Tasker skips it. Vesk has no
   * use for a threshold and says so.
   */
  readonly confidenceBehavior: string
}

/**
 * Keyed by id, so a lookup with an `AgentId` finds an entry without a check. The steps count up in
 * the order of `AGENT_IDS`, which also sets the order of the cards, so moving an agent means
 * changing both. The texts only describe the agents: whoever changes what an agent does has to
 * bring its words here into line.
 */
export const AGENT_PRESENTATION: Readonly<Record<AgentId, AgentPresentation>> = {
  reviewer: {
    name: 'Reviewer',
    step: 1,
    tagline: 'Decides what needs your attention and how urgent it is.',
    actionLabel: 'Open Triage',
    destination: 'triage',
    processedLabel: 'Reviewed',
    outputLabel: 'Needs your review',
    queueLabel: 'Waiting to be reviewed',
    startsWith: 'Every new mailbox thread',
    creates: 'A priority, work queue, due date and safety flag',
    safeguard: 'Low-confidence decisions are held in Triage for you.',
    confidenceBehavior: 'Below this score, the Reviewer holds its decision in Triage for you.',
  },
  sorter: {
    name: 'Sorter',
    step: 2,
    tagline: 'Adds consistent branch and vendor labels to each thread.',
    actionLabel: 'Open Mail mirror',
    destination: 'mail',
    processedLabel: 'Read',
    outputLabel: 'Filed today',
    queueLabel: 'Waiting to be filed',
    startsWith: 'Recent threads after the Reviewer',
    creates: 'Local branch and vendor labels',
    safeguard: 'It never moves, deletes or changes mail in your mailbox.',
    confidenceBehavior: 'Below this score, the Sorter leaves the thread unfiled instead of guessing.',
  },
  tasker: {
    name: 'Tasker',
    step: 3,
    tagline: 'Finds commitments and turns them into accountable tasks.',
    actionLabel: 'Open Tasks',
    destination: 'tasks',
    processedLabel: 'Read',
    outputLabel: 'Tasks created',
    queueLabel: 'Waiting to be read',
    startsWith: 'Reviewed work that needs action',
    creates: 'Local tasks with owners and due dates',
    safeguard: 'Low-confidence commitments are skipped and recorded in Activity.',
    confidenceBehavior: 'Below this score, the Tasker skips the possible commitment and records why in Activity.',
  },
  drafter: {
    name: 'Drafter',
    step: 4,
    tagline: 'Prepares replies in your voice for you to review.',
    actionLabel: 'Open Triage',
    destination: 'triage',
    processedLabel: 'Read',
    outputLabel: 'Drafts written',
    queueLabel: 'Waiting for a draft',
    startsWith: 'Reviewed threads that need a reply',
    creates: 'Local reply suggestions in the shared Composer',
    safeguard: 'AI suggestions stay editable and local. Only you can choose Send.',
    confidenceBehavior: 'Below this score, the Drafter leaves the thread without a draft and records why in Activity.',
  },
  chaser: {
    name: 'Chaser',
    step: 5,
    tagline: 'Prepares follow-ups when delegated work becomes due.',
    actionLabel: 'Open Tasks',
    destination: 'tasks',
    processedLabel: 'Checked',
    outputLabel: 'Follow-ups prepared',
    queueLabel: 'Due for follow-up',
    startsWith: 'Due and overdue delegated tasks',
    creates: 'Local follow-up suggestions in the shared Composer',
    safeguard: 'Follow-ups stay editable and local. Only you can choose Send.',
    confidenceBehavior: 'Below this score, the Chaser leaves the task unchanged and records why in Activity.',
  },
  vesk: {
    name: 'Vesk',
    step: 6,
    tagline: 'Works the thread or task in view and stages the next actions.',
    actionLabel: 'Open Triage',
    destination: 'triage',
    processedLabel: 'Answered',
    outputLabel: 'Questions answered',
    queueLabel: 'Nothing waits for Vesk',
    startsWith: 'Your question and the visible scoped context',
    creates: 'A grounded answer and an ordered, reviewable action plan',
    safeguard: 'Targets are app-owned; every local change waits for your click and supports Undo.',
    confidenceBehavior:
      'Not used. Vesk proposes rather than acts, so there is no threshold below which it holds back — you are the threshold.',
  },
}
