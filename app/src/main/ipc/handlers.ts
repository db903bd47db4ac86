import type { BridgeCall } from '@tolvane/desktop/desktop.ts'
import type { TolvaneCalls } from '#shared/bridge.ts'

/**
 * One handler for each call that windows make, in families of one file each. A family is a function of the services:
 *
 *     export function taskHandlers({ tasks }: Services): Handlers<TaskCalls> {
 *       return {
 *         taskCounts: () => tasks.counts(),
 *         taskDetail: (id) => tasks.detail(asId(id)),
 *
 * A window can send anything, so the arguments come unchecked (`arguments.ts` reads them). To refuse, a handler throws one
 * whole sentence for the user.
 */
export type Handlers<Calls = TolvaneCalls> = {
  readonly [Name in keyof Calls]: Calls[Name] extends (...args: infer Args) => infer Answer
    ? (...args: [...CallFor<Name>, ...Unchecked<Args>]) => Answer | Awaited<Answer>
    : never
}

type Unchecked<Args extends unknown[]> = { [Index in keyof Args]: unknown }

type CallFor<Name> = Name extends (typeof TAKES_CALL)[number] ? [call: BridgeCall] : []

/** Their handlers get the call before its arguments: they must know which window asks, or where the dropped files lie. */
export const TAKES_CALL = [
  'saveComposeDraft',
  'pickComposeAttachments',
  'addDroppedComposeAttachments',
  'removeComposeAttachment',
  'queueComposeSend',
  'cancelComposeSend',
  'abandonComposeSend',
  'recheckComposeSend',
  'discardComposeDraft',
  'saveIncomingAttachment',
  'backupStore',
  'restoreStore',
  'finishUpdatePreparation',
] as const satisfies (keyof TolvaneCalls)[]
