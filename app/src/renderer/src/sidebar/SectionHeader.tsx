/*
 * Draws the heading of a section: its title, which folds the section, and the buttons for its
 * options and for a new row. While the section is edited, a name field takes the place of the
 * title. `commands.edit` is null for a section that can't be changed, and then the heading has no
 * field, can't be dragged and offers no new row. Whether the section is edited is kept by the
 * caller; the menu and the plus button ask for a change through `onEdit`.
 */
import type { SidebarSection } from '#shared/views/sidebar.ts'
import { firstClick } from '../components/first-click.ts'
import { SidebarIcon } from '../components/icons/SidebarIcon.tsx'
import { useMenuButton } from '../components/menu/use-menu-button.ts'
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
  /**
   * Takes the state that is wanted, not a toggle: the menu passes the opposite of `isEditing`, the
   * plus button always true.
   */
  readonly onEdit: (isOn: boolean) => void
  readonly isDropTarget: boolean
}

export function SectionHeader(props: SectionHeaderProps) {
  const { section, commands, isEditing, onEdit } = props
  const { id, title } = section
  const { edit } = commands
  // `button` carries the ref as well as the handlers, so the name field can give the focus to the
  // options button on Enter.
  const { isOpen, button, menu } = useMenuButton()
  return (
    <>
      <div
        className="app-sidebar__section-header"
        data-section={id}
        data-active={isOpen || isEditing}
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
            onEnter={() => button.ref.current?.focus()}
          />
        ) : (
          <FoldButton section={section} count={props.count} canMove={edit !== null} onClick={commands.fold} />
        )}
        <div className="app-sidebar__section-controls">
          <button
            type="button"
            {...button}
            className="app-sidebar__icon-button"
            aria-label={`${title} options`}
            title={`${title} options`}
          >
            <SidebarIcon name="dots" size={15} />
          </button>
          {edit && (
            <button
              type="button"
              className="app-sidebar__icon-button"
              aria-label={`Add a Mail mirror shortcut to ${title}`}
              title="Add a Mail mirror shortcut"
              onClick={firstClick(() => {
                // Each call adds another row, hence `firstClick` around it.
                edit.addItem()
                onEdit(true) // the new row shows its name field
              })}
            >
              <SidebarIcon name="plus" size={14} />
            </button>
          )}
        </div>
      </div>
      {isOpen && (
        <SectionMenu
          menu={menu}
          section={section}
          commands={commands}
          isEditing={isEditing}
          onToggleEditing={() => onEdit(!isEditing)}
        />
      )}
    </>
  )
}

interface FoldButtonProps {
  readonly section: SidebarSection
  /**
   * Undefined draws no number, while zero is drawn as 0.
   */
  readonly count: number | undefined
  /**
   * Whether the keys for moving are announced. Nothing here handles them.
   */
  readonly canMove: boolean
  readonly onClick: () => void
}

function FoldButton({ section, count, canMove, onClick }: FoldButtonProps) {
  // The `id` goes into `aria-controls` and must give the same string as the id on the element that
  // `Section` puts around the rows.
  const { id, title, collapsed } = section
  // `collapsed` is a number: 0 is open.
  const isOpen = collapsed === 0
  return (
    <button
      type="button"
      className="app-sidebar__fold"
      aria-expanded={isOpen}
      aria-controls={`sidebar-section-${id}-items`}
      aria-label={`${isOpen ? 'Collapse' : 'Expand'} ${title} section`}
      aria-keyshortcuts={canMove ? 'Alt+ArrowUp Alt+ArrowDown' : undefined}
      onClick={firstClick(onClick)}
    >
      <span className="app-sidebar__section-title">{title}</span>
      <span className="app-sidebar__chevron">
        <SidebarIcon name="chevron" size={12} />
      </span>
      {count !== undefined && <span className="app-sidebar__section-count">{count.toLocaleString()}</span>}
    </button>
  )
}
