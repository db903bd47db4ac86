/** The tabs of Triage. A navigation that names one opens the view on it. */
export const TRIAGE_TABS = ['all', 'needs_decision', 'needs_reply', 'waiting', 'fyi'] as const

export type TriageTab = (typeof TRIAGE_TABS)[number]
