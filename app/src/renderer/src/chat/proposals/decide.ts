import type { Verdict } from '#shared/views/values.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import type { Conversation } from '../conversation/conversation.ts'
import type { ProposalRow } from './proposal-rows.ts'

type Offered = Pick<ProposalRow, 'id' | 'kind'>

/** What the user decides about an answer and its offers. Each is carried out by its stored id, and the screen adds nothing. */
export function decisions({ act }: Pick<Conversation, 'act'>) {
  return {
    apply: ({ id, kind }: Offered) =>
      kind === 'draft_reply' ? act(id, () => draft(id), true) : act(id, () => apply(id)),
    decline: ({ id }: Offered) => act(id, () => inSilence(window.tolvane.declineProposal(id))),
    undo: (actionId: string) => act(actionId, () => inSilence(window.tolvane.undoAction(actionId))),
    judge: (actionId: string, verdict: Verdict) =>
      act(actionId, () => inSilence(window.tolvane.recordFeedback(actionId, verdict))),

    /** In their order, up to the first that is refused. */
    applyAll: (turnId: string, offers: readonly Offered[]) =>
      act(turnId, async (report) => {
        const all = offers.length
        for (const [done, { id }] of offers.entries()) {
          report(`Applying ${done + 1} of ${all}…`)
          const refusal = await apply(id)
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

async function apply(id: string): Promise<string> {
  const { error = '' } = await window.tolvane.applyProposal(id)
  return error
}

async function draft(id: string): Promise<string> {
  const refusal = await apply(id).catch(ipcErrorMessage)
  return refusal && `Could not prepare the reply: ${refusal}`
}

async function inSilence(change: Promise<void>): Promise<string> {
  await change
  return ''
}
