import { type KeyboardEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { ModalLayer } from '../../components/dialog/ModalLayer.tsx'
import { useExit } from '../../components/dialog/use-exit.ts'
import { useLayerEscape } from '../../components/dialog/use-layer-escape.ts'
import { Keycap } from '../../components/Keycap.tsx'
import { plural } from '../../components/plural.ts'
import { useAgentFailures } from '../../window/agent-runs/use-agent-failures.ts'
import type { Navigate } from '../../window/view-ids.ts'
import type { Known } from '../status/read-system.ts'
import { beginInView, jumpIntoView } from './begin-in-view.ts'
import { buildCommands, mailSearchCommand, matchCommands } from './commands.ts'
import { PaletteList } from './PaletteList.tsx'
import { PaletteStatus } from './PaletteStatus.tsx'
import { type Choice, chosenIndex, paletteEnter, paletteStep } from './palette-rules.ts'
import { usePaletteWork } from './use-palette-work.ts'
import { useUndoable } from './use-undoable.ts'
import './CommandPalette.css'

export interface PalettePanelProps
  extends Pick<Known, 'status' | 'counts' | 'taskCounts' | 'draftCounts' | 'hasBriefToday'> {
  readonly onClose: () => void
  readonly veskEnabled: boolean
  readonly onNavigate: Navigate
  readonly onRefresh: () => void
  readonly onAskVesk: () => void
  readonly onSearchMail: (query: string) => void
  readonly onNewMessage: () => void
  readonly isClosing: boolean
  readonly onClosed: () => void
  /** Closes, and does this once the window has its focus back. */
  readonly onCloseThen: (action: () => void) => void
}

const EXIT_LIMIT_MS = 200
const FIRST: Choice = { index: 0 }

export function PalettePanel(props: PalettePanelProps) {
  const { isClosing, onClosed, onClose, onCloseThen, onNavigate, onRefresh } = props
  const [query, setQuery] = useState('')
  const [choice, setChoice] = useState(FIRST)
  const panel = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const ids = useId()
  const isOpen = useIsOpen(isClosing)
  const exit = useExit('command-palette-out', EXIT_LIMIT_MS, onClosed)
  const beginExit = useEffectEvent(exit.begin)
  useEffect(() => {
    if (isClosing) beginExit()
  }, [isClosing])
  useLayerEscape(panel, !isClosing, onClose)
  useOwnShortcut(onClose)

  const closeInView = () => onCloseThen(beginInView)
  const work = usePaletteWork(isOpen, { onNavigate, onRefresh, onClose: closeInView })
  const isBusy = work.busy !== undefined
  const resultShowing = work.error !== undefined || work.notice !== undefined
  const { failures } = useAgentFailures()
  const context = {
    ...props,
    unreviewed: props.status?.unreviewed ?? 0,
    undoable: useUndoable(),
    failures: failures.filter(({ resolvedAt }) => resolvedAt === null),
  }
  const commands = buildCommands(context, {
    ...work.actions,
    jump(view, focus) {
      onNavigate(view, focus)
      onCloseThen(jumpIntoView)
    },
    askVesk: () => onCloseThen(props.onAskVesk),
    newMessage: () => onCloseThen(props.onNewMessage),
  })
  const search = mailSearchCommand(query, (words) => onCloseThen(() => props.onSearchMail(words)))
  const rows = [...matchCommands(commands, query), ...(search ? [search] : [])]
  const chosen = chosenIndex(rows, choice)
  const choose = (index: number) => setChoice({ index, id: rows[index].id })

  const pressKey = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (isClosing) return event.preventDefault()
    const step = paletteStep(event)
    if (step !== 0) {
      event.preventDefault()
      choose((chosen + step + rows.length) % rows.length)
    } else if (event.key === 'Enter') {
      event.preventDefault()
      if (event.repeat) return
      const answer = paletteEnter(isBusy, resultShowing)
      if (answer === 'close') closeInView()
      if (answer === 'run') rows[chosen].run()
    }
  }
  const type = (text: string) => {
    setQuery(text)
    setChoice(FIRST)
    work.clearResult()
  }

  return (
    <ModalLayer
      panel={panel}
      exit={exit}
      takeFocus={() => field.current?.focus()}
      isDrawnFirst
      onPressBeside={onClose}
      backdropClass="command-palette-backdrop"
      className="command-palette-panel"
      aria-labelledby={`${ids}-title`}
      aria-describedby={`${ids}-use`}
      aria-busy={isBusy}
      onMouseDown={(event) => event.target !== field.current && event.preventDefault()} // the field keeps the focus
      onKeyDown={pressKey}
    >
      <h2 id={`${ids}-title`} className="screen-reader-only">
        Run a command or search mail
      </h2>
      <p id={`${ids}-use`} className="screen-reader-only">
        Type to filter commands or search mirrored mail. Use the arrow keys to choose and Enter to run.
      </p>
      <div className="command-palette-line">
        <span aria-hidden="true">›</span>
        <input
          ref={field}
          className="selectable"
          role="combobox"
          aria-autocomplete="list"
          aria-controls={`${ids}-list`}
          aria-expanded={!isClosing}
          aria-activedescendant={`${ids}-list-option-${rows[chosen].id}`}
          aria-busy={isBusy}
          aria-label="Run a command, jump to a view, or search mail"
          placeholder="Run a command, jump, or search mail"
          spellCheck={false}
          value={query}
          onChange={(event) => type(event.target.value)}
        />
        <Keycap>esc</Keycap>
      </div>
      <PaletteStatus {...work} />
      <p className="screen-reader-only" role="status" aria-atomic="true">
        {plural(rows.length, 'command')} available.
      </p>
      <PaletteList id={`${ids}-list`} {...{ rows, chosen, isBusy, resultShowing }} onChoose={choose} />
    </ModalLayer>
  )
}

/** Answers for this opening alone, also after the panel has gone. */
function useIsOpen(isClosing: boolean): () => boolean {
  const isOver = useRef(false)
  useEffect(() => {
    isOver.current = isClosing
    return () => {
      isOver.current = true
    }
  }, [isClosing])
  return () => !isOver.current
}

/** The keys that open the palette close it as well, ahead of the frame, which would open it again, also in its exit. */
function useOwnShortcut(close: () => void): void {
  const hear = useEffectEvent((event: globalThis.KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'k') return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!event.repeat) close() // else the keys that opened it, held a little long, would close it
  })
  useEffect(() => {
    const listen = (event: globalThis.KeyboardEvent) => hear(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])
}
