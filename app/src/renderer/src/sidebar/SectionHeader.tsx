import { useRef } from 'react'
import type { SidebarSection } from '#shared/views/sidebar.ts'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { SectionMenu } from './menu/SectionMenu.tsx'
import { NameField } from './NameField.tsx'
import type { SectionCommands } from './section-commands.ts'
import './SectionHeader.css'

export interface SectionHeaderProps {
  readonly section: SidebarSection
  readonly commands: SectionCommands
  /** Beside the title. */
  readonly count?: number
  readonly isEditing: boolean
  readonly onEdit: (isOn: boolean) => void
  readonly isMenuOpen: boolean
  readonly onMenu: (request: 'open' | 'close') => void
  readonly isDropTarget: boolean
}

export function SectionHeader(props: SectionHeaderProps) {
  const { section, commands, isEditing, onEdit, isMenuOpen, onMenu } = props
  const { id, title } = section
  const { edit } = commands
  const options = useRef<HTMLButtonElement>(null)
  const menuId = `sidebar-section-${id}-menu`
  return (
    <>
      <div
        className="app-sidebar__section-header"
        data-section={id}
        data-active={isMenuOpen || isEditing}
        data-editing={isEditing && edit !== null}
        data-drop-target={props.isDropTarget}
        draggable={edit !== null}
        title={edit ? `Drag and hold to move ${title} · Alt+↑/↓` : undefined}
      >
        {edit && isEditing ? (
          <NameField
            label="Section name"
            name={title}
            onRename={edit.rename}
            onEnter={() => options.current?.focus()}
          />
        ) : (
          <FoldButton section={section} count={props.count} canMove={edit !== null} onClick={commands.fold} />
        )}
        <div className="app-sidebar__section-controls">
          <button
            ref={options}
            type="button"
            className="app-sidebar__icon-button"
            aria-label={`${title} options`}
            title={`${title} options`}
            aria-haspopup="menu"
            aria-expanded={isMenuOpen}
            aria-controls={isMenuOpen ? menuId : undefined}
            // A press elsewhere closes the menu. This one would, too, and the click would open it again.
            onMouseDown={(event) => isMenuOpen && event.stopPropagation()}
            onClick={() => onMenu(isMenuOpen ? 'close' : 'open')}
          >
            <SidebarIcon name="dots" size={15} />
          </button>
          {edit && (
            <button
              type="button"
              className="app-sidebar__icon-button"
              aria-label={`Add a Mail mirror shortcut to ${title}`}
              title="Add a Mail mirror shortcut"
              onClick={() => {
                edit.addItem()
                onEdit(true) // the new row shows its name field
              }}
            >
              <SidebarIcon name="plus" size={14} />
            </button>
          )}
        </div>
      </div>
      {isMenuOpen && (
        <SectionMenu
          id={menuId}
          section={section}
          commands={commands}
          isEditing={isEditing}
          onToggleEditing={() => onEdit(!isEditing)}
          opener={options}
          onClose={() => onMenu('close')}
        />
      )}
    </>
  )
}

interface FoldButtonProps {
  readonly section: SidebarSection
  readonly count: number | undefined
  readonly canMove: boolean
  readonly onClick: () => void
}

function FoldButton({ section, count, canMove, onClick }: FoldButtonProps) {
  const { id, title, collapsed } = section
  const isOpen = collapsed === 0
  return (
    <button
      type="button"
      className="app-sidebar__fold"
      aria-expanded={isOpen}
      aria-controls={`sidebar-section-${id}-items`}
      aria-label={`${isOpen ? 'Collapse' : 'Expand'} ${title} section`}
      aria-keyshortcuts={canMove ? 'Alt+ArrowUp Alt+ArrowDown' : undefined}
      onClick={() => onClick()}
    >
      <span className="app-sidebar__section-title">{title}</span>
      <span className="app-sidebar__chevron">
        <SidebarIcon name="chevron" size={12} />
      </span>
      {count !== undefined && <span className="app-sidebar__section-count">{count.toLocaleString()}</span>}
    </button>
  )
}
