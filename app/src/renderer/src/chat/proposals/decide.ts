import type { Verdict } from '#shared/views/values.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import type { Conversation } from '../conversation/conversation.ts'
import type { ProposalRow } from './proposal-rows.ts'

type Offered = Pick<ProposalRow, 'id' | 'kind'>

/** What the user decides about an answer and its offers. Each is carried out by its stored id, and the screen adds nothing. */
export function decisions({ act }: Pick<Conversation, 'act'>) {
  return {
    apply: (offer: Offered) =>
      offer.kind === 'draft_reply' ? act(offer.id, () => draft(offer), true) : act(offer.id, () => apply(offer)),
    decline: ({ id }: Offered) => act(id, () => inSilence(window.tolvane.declineProposal(id))),
    undo: (actionId: string) => act(actionId, () => inSilence(window.tolvane.undoAction(actionId))),
    judge: (actionId: string, verdict: Verdict) =>
      act(actionId, () => inSilence(window.tolvane.recordFeedback(actionId, verdict))),

    /** In their order, up to the first that is refused. */
    applyAll: (turnId: string, offers: readonly Offered[]) =>
      act(turnId, async (report) => {
        const all = offers.length
        for (const [done, offer] of offers.entries()) {
          report(`Applying ${done + 1} of ${all}…`)
          const refusal = await apply(offer)
          if (!refusal) continue
          const stopped = `Applied ${done} of ${all}. Stopped: ${refusal}`
          report(stopped)
          return stopped
        }
        report(`Applied ${all} of ${all}.`)
        return ''
      }),
    declineAll: (turnId: string, offers: readonly Offered[]) =>
      act(turnId, async (report) => {
        for (const [done, { id }] of offers.entries()) {
          report(`Declining ${done + 1} of ${offers.length}…`)
          await window.tolvane.declineProposal(id)
        }
        report(`Declined ${offers.length} actions.`)
        return ''
      }),
  }
}

export type Decisions = ReturnType<typeof decisions>

/** The work of other agents, which may fail as on any other occasion. */
const HAND_OFFS: ReadonlySet<string> = new Set(['draft_reply', 'find_tasks'])

/** Gives why it was refused, or ''. */
async function apply({ id, kind }: Offered): Promise<string> {
  const { error = '' } = await window.tolvane.applyProposal(id)
  if (HAND_OFFS.has(kind)) sendWindowEvent('tolvane:agent-failure-change')
  return error
}

async function draft(offer: Offered): Promise<string> {
  const refusal = await apply(offer).catch(ipcErrorMessage)
  return refusal && `Could not prepare the reply: ${refusal}`
}

async function inSilence(change: Promise<void>): Promise<string> {
  await change
  return ''
}
