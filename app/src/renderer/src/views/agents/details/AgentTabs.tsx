import { type KeyboardEvent, useRef } from 'react'
import './AgentTabs.css'

export const AGENT_TABS = ['activity', 'learning', 'settings'] as const
export type AgentTab = (typeof AGENT_TABS)[number]

export interface AgentTabsProps {
  /** Begins the ids of the tabs and of their panel. */
  readonly id: string
  readonly label: string
  readonly active: AgentTab
  readonly onSelect: (tab: AgentTab) => void
}

/** One stop for Tab. The arrow keys go from one tab to the next. */
export function AgentTabs({ id, label, active, onSelect }: AgentTabsProps) {
  const list = useRef<HTMLDivElement>(null)
  const press = (event: KeyboardEvent) => {
    const place = MOVES[event.key]?.(AGENT_TABS.indexOf(active))
    const next = place === undefined ? undefined : AGENT_TABS.at(place % AGENT_TABS.length)
    if (!next) return
    event.preventDefault()
    onSelect(next)
    list.current?.querySelector<HTMLElement>(`[data-tab=${next}]`)?.focus()
  }
  return (
    <div ref={list} className="agent-tabs" role="tablist" aria-label={label}>
      {AGENT_TABS.map((tab) => (
        <AgentTabButton key={tab} id={id} tab={tab} isSelected={tab === active} onSelect={onSelect} onKeyDown={press} />
      ))}
    </div>
  )
}

/** From one place to the next. -1 is the last. */
const MOVES: Readonly<Record<string, ((place: number) => number) | undefined>> = {
  ArrowRight: (place) => place + 1,
  ArrowLeft: (place) => place - 1,
  Home: () => 0,
  End: () => -1,
}

interface AgentTabButtonProps extends Pick<AgentTabsProps, 'id' | 'onSelect'> {
  readonly tab: AgentTab
  readonly isSelected: boolean
  readonly onKeyDown: (event: KeyboardEvent) => void
}

function AgentTabButton({ id, tab, isSelected, onSelect, onKeyDown }: AgentTabButtonProps) {
  return (
    <button
      type="button"
      role="tab"
      id={`${id}-${tab}`}
      className="agent-tab"
      data-tab={tab}
      aria-selected={isSelected}
      aria-controls={`${id}-panel`}
      tabIndex={isSelected ? 0 : -1}
      onClick={() => onSelect(tab)}
      onKeyDown={onKeyDown}
    >
      {TAB_LABEL[tab]}
    </button>
  )
}

const TAB_LABEL: Readonly<Record<AgentTab, string>> = {
  activity: 'Activity',
  learning: 'Learning',
  settings: 'Settings',
}
