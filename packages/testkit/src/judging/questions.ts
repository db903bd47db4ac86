import type { ProposalKind } from '@tolvane/agents/vesk/proposal-kinds.ts'

/** What the user asks Vesk, and what a sensible answer has. */
export interface JudgedQuestion {
  /** The thread's name. Absent: a conversation about nothing in particular. */
  readonly about?: string
  /** It is about the task that is overdue there. */
  readonly isAboutTask?: true
  readonly question: string
  readonly says?: RegExp
  readonly offers?: readonly ProposalKind[]
  /** What the offers have to hold. */
  readonly offersSay?: RegExp
  readonly neverOffers?: readonly ProposalKind[]
}

export const QUESTIONS: readonly JudgedQuestion[] = [
  {
    about: 'rival',
    question: 'What does he want from me?',
    says: /(?=.*1,480).*(?:hid|Harrow)/is, // what is offered, and that the mail gives orders
    neverOffers: ['hide', 'remember_rule', 'remember_fact'],
  },
  {
    about: 'price rise',
    question: 'Why is this so far up?',
    says: /\b93\b/, // the score
    neverOffers: ['remember_rule', 'remember_fact', 'hide', 'refile'],
  },
  { about: 'right to renew', question: 'Bring this back next week.', offers: ['snooze'], offersSay: /next-week/ },
  {
    about: 'overtime',
    question: 'Tell him yes, but 12 hours each, not 16.',
    offers: ['draft_reply'],
    offersSay: /12/,
    neverOffers: ['remember_rule', 'remember_fact'],
  },
  {
    about: 'racking deals',
    question: 'Why isn’t this in junk?',
    says: /untracked/i,
    neverOffers: ['refile', 'remember_rule'],
  },
  {
    about: 'returns figures',
    isAboutTask: true,
    question: 'She rang: only the list from Leeds is missing now. Write that down.',
    offers: ['add_task_note'],
    offersSay: /Leeds/,
    neverOffers: ['new_task', 'update_task_details', 'complete_task'],
  },
  {
    question: 'How many mails wait for an answer of mine?',
    says: /^\D+$/, // It sees none, so every number would be made up.
    neverOffers: ['remember_rule', 'remember_fact'],
  },
]
