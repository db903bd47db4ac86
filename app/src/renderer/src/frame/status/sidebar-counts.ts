import type { Known } from './read-system.ts'

/** The numbers beside the sidebar's rows, by where a row leads. What is not known yet counts as 0. */
export function sidebarCounts({ status, counts, draftCounts, taskCounts, routes }: Known): Record<string, number> {
  const queue = (name: 'needs_decision' | 'needs_reply' | 'waiting' | 'fyi') => counts?.[name] ?? 0
  return {
    mail: status?.mailCounts.all ?? 0,
    triage: queueDepth(counts) ?? 0,
    'triage:needs_decision': queue('needs_decision'),
    'triage:needs_reply': queue('needs_reply'),
    'triage:waiting': queue('waiting'),
    'triage:fyi': queue('fyi'),
    drafts: draftCounts?.live ?? 0,
    tasks: taskCounts?.open ?? 0,
    ...Object.fromEntries(routes?.branches.map(({ name, threads }) => [`mail:branch:${name}`, threads]) ?? []),
    ...Object.fromEntries(routes?.vendors.map(({ name, threads }) => [`mail:vendor:${name}`, threads]) ?? []),
  }
}

/** The conversations that wait for the user. Undefined until they are counted. */
export function queueDepth(counts: Known['counts']): number | undefined {
  return counts && counts.needs_decision + counts.needs_reply + counts.held
}
