import type { ProposalArgs } from '@tolvane/agents/vesk/proposal-kinds.ts'
import { VESK_ACTION_MEMORY, VESK_ACTION_RULE } from '@tolvane/agents/vesk/vesk.ts'
import { MemoryRepo } from '@tolvane/core/repos/agents/memory.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import { type ActionDeps, recordAction } from './record-action.ts'

// What the user tells the assistant for all agents to know. Each gives the id of the journal entry.

/** From then on every agent follows it. */
export function writeRule(deps: ActionDeps, text: string): string {
  return deps.db.transaction(() => {
    const { id: ruleId } = new MemoryRepo(deps.db).addRule(text)
    return recordAction(
      deps,
      { targetKind: 'memory', targetId: ruleId },
      {
        type: VESK_ACTION_RULE,
        summary: `Wrote a shared rule: "${clipped(text, 70)}"`,
        payload: { text },
        inverse: { ruleId },
      },
    )
  })()
}

/** It is confirmed at once: the user said it. */
export function rememberFact(deps: ActionDeps, fact: ProposalArgs['remember_fact']): string {
  const { statement, category } = fact
  return deps.db.transaction(() => {
    const { id: memoryId } = new MemoryRepo(deps.db).add({
      ...fact,
      sourceKind: 'decision',
      sourceLabel: 'you told Vesk',
      sourceRef: deps.fromChat,
    })
    return recordAction(
      deps,
      { targetKind: 'memory', targetId: memoryId },
      {
        type: VESK_ACTION_MEMORY,
        summary: `Remembered: "${clipped(statement, 70)}"`,
        payload: { statement, category },
        inverse: { memoryId },
      },
    )
  })()
}
