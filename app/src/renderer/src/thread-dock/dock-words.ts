import type { ComposeDraftView } from '#shared/views/compose.ts'
import { MODE_WORD } from '../compose/mode-words.ts'
import { agentTitle } from '../window/agent-runs/agent-run-text.ts'

type DockDraft = Pick<ComposeDraftView, 'mode' | 'origin' | 'to'>

export interface DockSummary {
  readonly headline: string
  readonly detail: string
  /** The Drafter can be asked for a reply: none waits yet. */
  readonly canDraft: boolean
}

const AUTHOR_LABEL = { human: 'you', drafter: 'the Drafter', chaser: 'the Chaser', vesk: 'Vesk' } as const

/** The line that always stands in the dock. `drafts` is null until they have been read. */
export function dockSummary(drafts: readonly DockDraft[] | null, drafting: boolean): DockSummary {
  if (drafting) return { headline: 'The Drafter is writing…', detail: '', canDraft: false }
  if (!drafts) return { headline: 'Checking for drafts…', detail: '', canDraft: false }
  const canDraft = drafts.every(({ mode }) => mode !== 'reply')
  const [first] = drafts
  if (!first) return { headline: 'No drafts on this thread', detail: '', canDraft }
  if (drafts.length > 1) return { headline: `${drafts.length} drafts waiting`, detail: 'Newest first', canDraft }
  return { headline: '1 draft waiting', detail: authorship(first), canDraft }
}

/** "Reply to Ana Keller, written by the Drafter". */
function authorship({ mode, origin, to: [recipient] }: DockDraft): string {
  const word = MODE_WORD[mode]
  const to = recipient ? ` to ${recipient.name || recipient.address}` : ''
  return `${word[0].toUpperCase()}${word.slice(1)}${to}, written by ${AUTHOR_LABEL[origin]}`
}

type FoldedDraft = Pick<ComposeDraftView, 'mode' | 'origin' | 'state' | 'lastError'>

/** The row of a folded draft. Its last word says what a click on it is good for. */
export function draftHeaderLabel({ mode, origin, state, lastError }: FoldedDraft): string {
  const action = actionWord({ origin, state, lastError })
  if (origin === 'human') return `Your ${MODE_WORD[mode]} · ${action}`
  return `AI ${MODE_WORD[mode]} · ${agentTitle(origin)} · ${action}`
}

function actionWord({ origin, state, lastError }: Omit<FoldedDraft, 'mode'>): string {
  if (state === 'queued' || state === 'sending') return 'Sending'
  if (state === 'send_unknown') return 'Check Sent'
  if (lastError) return 'Not sent'
  return origin === 'human' ? 'Open' : 'Review'
}
