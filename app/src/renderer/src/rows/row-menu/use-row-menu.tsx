import { type ReactNode, useEffect, useState } from 'react'
import type { Undoable } from '#shared/bridge.ts'
import { ContextMenu } from '../../components/context-menu/ContextMenu.tsx'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import type { MenuItem } from '../../components/menu/menu-items.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { useAgentActivity } from '../../window/agent-runs/use-agent-activity.ts'
import { ProgressBar } from './ProgressBar.tsx'
import { type OutcomeAction, ResultBar, type RowMenuResult } from './ResultBar.tsx'
import { type Describe, type Explain, type RowRunOutcome, runRowActionsSequentially } from './run-row-actions.ts'

const WORKING = 'Working…'
const PATIENCE_MS = 250 // what ends sooner shows no progress

/** With `caller` the view says beside its row how the work goes. The runner then keeps silent. */
export type RowMenuFeedback = 'global' | 'caller'

export interface BusyOptions {
  readonly note?: string
  /** The agent that does the work, to show how far it is. */
  readonly agent?: string
  readonly feedback?: RowMenuFeedback
}

export interface RunOptions extends Pick<BusyOptions, 'feedback'> {
  readonly explain?: Explain
}

export interface RowMenu {
  /** Without any item nothing opens. */
  readonly open: (at: MenuAnchor, items: readonly MenuItem[]) => void
  /** One journalled change a row. Never rejects. */
  readonly run: (
    ids: readonly string[],
    what: (id: string) => Promise<Undoable>,
    describe: Describe,
    options?: RunOptions,
  ) => Promise<RowRunOutcome>
  /** Any other work. `say` changes the note about it. Never rejects. */
  readonly busyWhile: (work: (say: (note: string) => void) => Promise<unknown>, options?: BusyOptions) => Promise<void>
  /** Says how such work ended. */
  readonly report: (text: string, action?: OutcomeAction) => void
  readonly busy: boolean
  /** Takes back these changes, from the last to the first: a row goes back through each of its states. */
  readonly takeBack: (actionIds: readonly string[]) => Promise<void>
  /** Closes a bar that offers Undo: from now on the view's own does. */
  readonly closeUndo: () => void
  /** A bar of the runner is where a view would have its own. */
  readonly feedbackVisible: boolean
  /** To be drawn once, anywhere in the view. */
  readonly overlays: ReactNode
}

/** A piece of work. Another can begin before it ends: a task is added while replies are being written. */
interface Spell {
  readonly id: symbol
  readonly note: string
  readonly agent: string | undefined
  readonly feedback: RowMenuFeedback
  readonly startedAt: number
}

/** For a view that takes back by itself what was done in it, such as with a key. */
export interface Undoables {
  readonly add: (actionIds: readonly string[]) => void
  /** They have been taken back, or the user has dismissed the offer. */
  readonly drop: (actionIds: readonly string[]) => void
}

export interface RowMenuOptions {
  readonly onChanged: () => void
  /** Hears of what the menu has done. */
  readonly undoables?: Undoables
  /** What the menu is read out as, for rows that stand for no mail. */
  readonly label?: string
}

/** The context menu of a view's rows, and what comes of its items: progress, the result, and Undo. */
export function useRowMenu({ onChanged, undoables, label }: RowMenuOptions): RowMenu {
  const [menu, setMenu] = useState<{ readonly at: MenuAnchor; readonly items: readonly MenuItem[] } | null>(null)
  const [spells, setSpells] = useState<readonly Spell[]>([])
  const [result, setResult] = useState<RowMenuResult | null>(null)
  const busy = spells.length > 0
  const shown = spells.find(({ feedback }) => feedback === 'global') // the one that the user has waited for longest
  const activity = useAgentActivity(shown?.agent)
  const isLong = useOutlasts(shown?.id, PATIENCE_MS)

  /** Whatever comes of the work, the view reads its rows again. */
  const during = async <Value,>(
    { note = WORKING, agent, feedback = 'global' }: BusyOptions,
    work: (say: (note: string) => void) => Promise<Value>,
  ): Promise<Value> => {
    const id = Symbol()
    const say = (next: string) =>
      setSpells((all) => all.map((spell) => (spell.id === id ? { ...spell, note: next } : spell)))
    setSpells((all) => [...all, { id, note, agent, feedback, startedAt: Date.now() }])
    try {
      return await work(say)
    } finally {
      setSpells((all) => all.filter((spell) => spell.id !== id))
      onChanged()
    }
  }

  const run: RowMenu['run'] = (ids, what, describe, { feedback = 'global', explain } = {}) => {
    setResult(null)
    return during({ feedback }, async () => {
      const outcome = await runRowActionsSequentially(ids, what, describe, explain)
      if (outcome.undo.length > 0) undoables?.add(outcome.undo)
      if (feedback === 'global') setResult(outcome)
      return outcome
    })
  }

  const busyWhile: RowMenu['busyWhile'] = (work, options = {}) => {
    setResult(null)
    return during(options, async (say) => {
      try {
        await work(say)
      } catch (error) {
        if (options.feedback !== 'caller') setResult({ state: 'error', text: ipcErrorMessage(error), undo: [] })
      }
    })
  }

  const takeBack = async (actionIds: readonly string[]) => {
    for (const id of actionIds.toReversed()) {
      await window.tolvane.undoAction(id)
      undoables?.drop([id])
    }
  }
  const undo = (actionIds: readonly string[]) =>
    during({}, async () => {
      try {
        await takeBack(actionIds)
        setResult(null)
      } catch (error) {
        setResult({ state: 'error', text: ipcErrorMessage(error), undo: actionIds })
      }
    })

  const dismiss = () => {
    if (result) undoables?.drop(result.undo)
    setResult(null)
  }

  const showsProgress = shown !== undefined && isLong && !result
  return {
    open: (at, items) => setMenu(items.length > 0 ? { at, items } : null),
    run,
    busyWhile,
    report: (text, action) => setResult({ state: 'success', text, undo: [], action }),
    busy,
    takeBack,
    closeUndo: () => setResult((last) => (last && last.undo.length > 0 ? null : last)),
    feedbackVisible: result !== null || showsProgress,
    overlays: (
      <>
        {menu && <ContextMenu {...menu} label={label} onClose={() => setMenu(null)} />}
        {showsProgress && <ProgressBar note={shown.note} startedAt={shown.startedAt} activity={activity} />}
        {result && <ResultBar result={result} busy={busy} onUndo={() => undo(result.undo)} onDismiss={dismiss} />}
      </>
    ),
  }
}

/** Whether the same thing goes on for longer than `waitMs`. Undefined is none. */
function useOutlasts(id: symbol | undefined, waitMs: number): boolean {
  const [lasting, setLasting] = useState<symbol>()
  useEffect(() => {
    if (id === undefined) return
    const timer = setTimeout(() => setLasting(id), waitMs)
    return () => clearTimeout(timer)
  }, [id, waitMs])
  return id !== undefined && lasting === id
}
