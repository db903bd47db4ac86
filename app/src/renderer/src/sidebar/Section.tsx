import { type ReactNode, useState } from 'react'
import type { SidebarSection } from '#shared/views/sidebar.ts'
import { isSame } from './order/reorder.ts'
import { SectionHeader } from './SectionHeader.tsx'
import { type RowSurroundings, SectionRows } from './SectionRows.tsx'
import type { SectionCommands } from './section-commands.ts'
import './Section.css'

export interface SectionProps extends RowSurroundings {
  readonly section: SidebarSection
  readonly commands: SectionCommands
  /** Beside the title. */
  readonly count?: number
  /** Above the rows, which then scroll in a box of their own. */
  readonly tools?: ReactNode
  /** Leaves only the rows whose label has it. */
  readonly query?: string
}

export function Section({ count, tools, query = '', ...rows }: SectionProps) {
  const { section, commands, dropTarget } = rows
  const { id, title, collapsed } = section
  const [edited, setEdited] = useState<readonly string[]>([]) // the two lists of routes take turns in one section
  const isEditing = edited.includes(id)
  const setEditing = (isOn: boolean) => setEdited(isOn ? [...edited, id] : edited.filter((other) => other !== id))
  return (
    <section className="app-sidebar__section" aria-label={title}>
      <SectionHeader
        section={section}
        commands={commands}
        count={count}
        isEditing={isEditing}
        onEdit={setEditing}
        isDropTarget={isSame(dropTarget, { kind: 'section', id })}
      />
      <div id={`sidebar-section-${id}-items`} hidden={collapsed === 1}>
        {collapsed === 0 && (
          <>
            {tools}
            <SectionRows {...rows} isEditing={isEditing} query={query} scroll={tools !== undefined} />
          </>
        )}
      </div>
    </section>
  )
}
