import {
  type FocusEvent,
  type KeyboardEvent,
  type RefObject,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import type { SidebarSection, SidebarSortMode } from '#shared/views/sidebar.ts'
import { dismissMenu } from '../../components/context-menu/dismiss-menu.ts'
import { MenuLabel } from '../../components/menu/MenuLabel.tsx'
import { MenuRow } from '../../components/menu/MenuRow.tsx'
import { MenuSeparator } from '../../components/menu/MenuSeparator.tsx'
import { MenuSurface } from '../../components/menu/MenuSurface.tsx'
import { menuRows, walkMenuRows } from '../../components/menu/menu-rows.ts'
import type { SectionCommands } from '../section-commands.ts'
import './SectionMenu.css'

export interface SectionMenuProps {
  readonly id: string
  readonly section: SidebarSection
  readonly commands: SectionCommands
  readonly isEditing: boolean
  readonly onToggleEditing: () => void
  /** The button that opened it. */
  readonly opener: RefObject<HTMLButtonElement | null>
  readonly onClose: () => void
}

const SORT_MODES: readonly (readonly [SidebarSortMode, string])[] = [
  ['manual', 'Manual order'],
  ['alpha', 'Alphabetical'],
  ['volume', 'By count'],
]

/** The options of a section, in place under its heading. */
export function SectionMenu({ id, section, commands, isEditing, onToggleEditing, opener, onClose }: SectionMenuProps) {
  const panel = useRef<HTMLDivElement>(null)
  const { title, sortMode, collapsed, items } = section
  const { edit } = commands
  const hiddenCount = items.filter(({ hidden }) => hidden === 1).length
  const dismiss = () => dismissMenu(opener.current, onClose)
  usePressOutside(dismiss)
  useLayoutEffect(() => {
    panel.current?.scrollIntoView({ block: 'nearest' })
    menuRows(panel.current)[0]?.focus({ preventScroll: true })
  }, [])

  const choosing = (act: () => void) => () => {
    dismiss()
    act()
  }
  const press = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' && event.key !== 'Tab') return walkMenuRows(event)
    event.preventDefault()
    event.stopPropagation()
    dismiss()
  }
  const leave = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (relatedTarget !== opener.current && !currentTarget.contains(relatedTarget)) onClose() // the focus is elsewhere
  }
  return (
    <MenuSurface
      ref={panel}
      id={id}
      className="app-sidebar__section-menu"
      role="menu"
      aria-label={`${title} options`}
      onKeyDown={press}
      onBlur={leave}
      onMouseDown={(event) => event.stopPropagation()}
    >
      <MenuLabel>Section options</MenuLabel>
      {SORT_MODES.map(([mode, label]) => (
        <MenuRow
          key={mode}
          role="menuitemradio"
          tabIndex={-1}
          check={sortMode === mode}
          aria-checked={sortMode === mode}
          onClick={choosing(() => commands.sort(mode))}
        >
          {label}
        </MenuRow>
      ))}
      <MenuSeparator />
      <MenuLabel>Edit</MenuLabel>
      <MenuRow
        role="menuitemcheckbox"
        tabIndex={-1}
        check={isEditing}
        aria-checked={isEditing}
        onClick={choosing(onToggleEditing)}
      >
        {isEditing ? 'Done editing' : edit ? 'Edit names and hidden rows' : 'Edit hidden rows'}
      </MenuRow>
      <MenuRow role="menuitem" tabIndex={-1} disabled={hiddenCount === 0} onClick={choosing(commands.restoreHidden)}>
        {hiddenCount === 0 ? 'Nothing hidden' : `Restore ${hiddenCount} hidden`}
      </MenuRow>
      <MenuRow role="menuitem" tabIndex={-1} onClick={choosing(commands.fold)}>
        {collapsed === 1 ? 'Expand section' : 'Collapse section'}
      </MenuRow>
      {edit && (
        <MenuRow role="menuitem" tabIndex={-1} danger onClick={choosing(edit.remove)}>
          Remove section
        </MenuRow>
      )}
    </MenuSurface>
  )
}

/** Only presses that a control doesn't keep to itself. */
function usePressOutside(act: () => void): void {
  const press = useEffectEvent(act)
  useEffect(() => {
    const listen = () => press()
    window.addEventListener('mousedown', listen)
    return () => window.removeEventListener('mousedown', listen)
  }, [])
}
