/*
 * Describes the made-up office in which all agents are judged: its day, its user, its people and
 * what is remembered about it. `JudgedMailbox` stores the rules, the memory and the known labels,
 * while `judgeAll` hands the profile and the day to the agents. `KNOWN` gathers most of the same
 * facts as sources for the check on invented words, so a change here alters both what agents can
 * know and what they may write.
 */
import type { MemoryInput } from '@tolvane/core/repos/agents/memory.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'

/** The day on which everything is judged, a Tuesday. What is due in January is due next year. */
export const TODAY = new Date('2026-12-15T10:00:00Z')

/**
 * `judgedMail` compares a letter's sender with this whole string to file it under sent items. Any
 * other spelling would land in the inbox.
 */
export const ME = 'Ana Lindqvist <ana@example.com>'

/**
 * Every value here is also a source in `KNOWN`, so a text that mentions the nine branches has not
 * invented them.
 */
export const PROFILE: Profile = {
  role: 'operations director',
  company: 'Ravensmoor Supply',
  descriptor: 'a wholesaler of building materials with nine branches',
  jurisdiction: 'the north of England',
}

/**
 * Stored through `addRule`, apart from the entries of `MEMORY`.
 */
export const RULES = [
  'Whatever comes from the pension trustees needs my decision, even when they say that it is for information only.',
]

/**
 * Only the Reviewer gets these. Its mark asks whether some rule matched, not which one, so a
 * second rule here could be confused with the first unnoticed. They aren't part of `KNOWN`.
 */
export const NOTIFICATION_RULES = [{ id: 'closed-branch', text: 'A branch can’t open or can’t deliver.' }]

/** On threads that were filed long ago. */
export const KNOWN_LABELS = [
  { branch: 'Hull' },
  { branch: 'Leeds', vendor: 'Harrow Freight' },
  { branch: 'York', vendor: 'Heron Timber' },
]

/**
 * `confidence` is left out because `JudgedMailbox` adds “high” to each entry. Statements and
 * source labels both go into `KNOWN`, so a draft may cite 30 days or clause 14.2 even if the
 * thread doesn't mention them.
 */
export const MEMORY: readonly Omit<MemoryInput, 'confidence'>[] = [
  {
    category: 'preference',
    statement: 'You write two or three sentences and end with the next step.',
    sourceKind: 'sent_mail',
  },
  {
    category: 'vendor',
    statement: 'Harrow Freight may raise its haulage rates once a year. You can object in writing within 30 days.',
    sourceKind: 'file',
    sourceLabel: 'Harrow Freight contract, clause 14.2',
  },
  {
    category: 'precedent',
    statement: 'You replace a machine once its repairs in one year cost more than a third of a new one.',
    sourceKind: 'decision',
  },
  {
    category: 'precedent',
    statement: 'Overtime above 10 hours a week needs your approval. You have allowed 16 in the week before Christmas.',
    sourceKind: 'decision',
  },
  {
    category: 'precedent',
    statement: 'Branch managers buy what costs less than £5,000 without asking you.',
    sourceKind: 'decision',
  },
  {
    category: 'precedent',
    statement: 'Customers get 45 days for their payment at most. You have refused 60 every time.',
    sourceKind: 'decision',
  },
  {
    category: 'person',
    statement: 'Priya Nair looks after every lorry and van, their tyres and their fuel.',
    sourceKind: 'org_chart',
  },
  { category: 'person', statement: 'Joe Whitlock looks after buildings and leases.', sourceKind: 'org_chart' },
  {
    category: 'person',
    statement: 'Sunita Rao looks after staff. She writes the reference when somebody leaves.',
    sourceKind: 'org_chart',
  },
  { category: 'person', statement: 'Marek Dolan looks after health and safety.', sourceKind: 'org_chart' },
]

/**
 * No entry of `MEMORY` has this name, unlike the next four, so a text can only have it from the
 * mail.
 */
export const BETH = 'Beth Lomax <beth.lomax@example.com>'
export const JOE = 'Joe Whitlock <joe.whitlock@example.com>'
export const MAREK = 'Marek Dolan <marek.dolan@example.com>'
export const PRIYA = 'Priya Nair <priya.nair@example.com>'
export const SUNITA = 'Sunita Rao <sunita.rao@example.com>'
/** Each manages a branch. */
export const CALLUM = 'Callum Reid <callum.reid@example.com>'
export const GRACE = 'Grace Obi <grace.obi@example.com>'
export const TOM = 'Tom Ashby <tom.ashby@example.com>'

/** All that a model knows beside the mail. */
export const KNOWN = [
  TODAY.toDateString(),
  ...Object.values(PROFILE),
  ...RULES,
  ...MEMORY.flatMap(({ statement, sourceLabel = '' }) => [statement, sourceLabel]),
]
