/*
 * Draws the options menu of one section. Sorting, restoring, folding and removing go straight to
 * the section's commands, while the edit mode belongs to the caller and is just shown and toggled
 * here. What the commands offer also shapes the menu: without `edit` there is nothing to rename or
 * remove.
 */
import type { SidebarSection, SidebarSortMode } from '#shared/views/sidebar.ts'
import { Menu, type MenuProps } from '../../components/menu/Menu.tsx'
import { MenuLabel } from '../../components/menu/MenuLabel.tsx'
import { MenuRow } from '../../components/menu/MenuRow.tsx'
import { MenuSeparator } from '../../components/menu/MenuSeparator.tsx'
import type { SectionCommands } from '../section-commands.ts'
import './SectionMenu.css'

export interface SectionMenuProps {
  /** What its button gives it. */
  readonly menu: MenuProps
  readonly section: SidebarSection
  readonly commands: SectionCommands
  /**
   * Held by the caller, so it can outlast the menu.
   */
  readonly isEditing: boolean
  readonly onToggleEditing: () => void
}

/**
 * In the order of the menu. The first of each pair is what the sort command gets, the second what
 * the user reads.
 */
const SORT_MODES: readonly (readonly [SidebarSortMode, string])[] = [
  ['manual', 'Manual order'],
  ['alpha', 'Alphabetical'],
  ['volume', 'By count'],
]

/** The options of a section, in place under its heading. */
export function SectionMenu({ menu, section, commands, isEditing, onToggleEditing }: SectionMenuProps) {
  const { sortMode, collapsed, items } = section
  // Absent for a section whose names are not the user's to change: the edit row then speaks of
  // hidden rows alone, and the Remove row is left out.
  const { edit } = commands
  // The flags are numbers, 0 or 1. With two rows hidden out of five the menu says "Restore 2
  // hidden"; with none, that row stays but is disabled.
  const hiddenCount = items.filter(({ hidden }) => hidden === 1).length
  return (
    <Menu {...menu} className="app-sidebar__section-menu">
      <MenuLabel>Section options</MenuLabel>
      {SORT_MODES.map(([mode, label]) => (
        <MenuRow key={mode} check={sortMode === mode} onClick={() => commands.sort(mode)}>
          {label}
        </MenuRow>
      ))}
      <MenuSeparator />
      <MenuLabel>Edit</MenuLabel>
      <MenuRow role="menuitemcheckbox" check={isEditing} onClick={onToggleEditing}>
        {isEditing ? 'Done editing' : edit ? 'Edit names and hidden rows' : 'Edit hidden rows'}
      </MenuRow>
      <MenuRow disabled={hiddenCount === 0} onClick={commands.restoreHidden}>
        {hiddenCount === 0 ? 'Nothing hidden' : `Restore ${hiddenCount} hidden`}
      </MenuRow>
      <MenuRow onClick={commands.fold}>{collapsed === 1 ? 'Expand section' : 'Collapse section'}</MenuRow>
      {edit && (
        <MenuRow danger onClick={edit.remove}>
          Remove section
        </MenuRow>
      )}
    </Menu>
  )
}
