import { useRef } from 'react'
import { pressOnce } from '../../../components/Button.tsx'
import { firstClick } from '../../../components/first-click.ts'
import { useMenuButton } from '../../../components/menu/use-menu-button.ts'
import { useKeptFocus } from '../../../hooks/use-kept-focus.ts'
import { OverflowMenu } from './OverflowMenu.tsx'
import { type ToolbarAction, type ToolbarGroup, toolbarPlan } from './toolbar-plan.ts'
import { useToolbarFit } from './use-toolbar-fit.ts'
import './ThreadToolbar.css'

export interface ThreadToolbarProps {
  readonly groups: readonly ToolbarGroup[]
  readonly label?: string
}

/** One line of all that can be done to the open thread. What has no room on it is in a menu at its end. */
export function ThreadToolbar({ groups, label = 'Thread actions' }: ThreadToolbarProps) {
  const row = useRef<HTMLDivElement>(null)
  const { inline, overflow } = useToolbarFit(row, groups)
  const { isOpen, button, menu } = useMenuButton()
  useKeptFocus(row)
  return (
    <div ref={row} className="thread-toolbar" role="toolbar" aria-label={label}>
      {toolbarPlan(groups, inline).map((item, index) =>
        item.kind === 'action' ? (
          <ActionButton key={item.action.id} {...item.action} />
        ) : (
          // biome-ignore lint/suspicious/noArrayIndexKey: one separator is like another
          <span key={index} className="thread-toolbar__separator" aria-hidden="true">
            ·
          </span>
        ),
      )}
      {overflow.length > 0 && (
        <div className="thread-toolbar__more">
          <button type="button" {...button} className="ui-button" aria-label="More actions">
            ···
          </button>
          {isOpen && <OverflowMenu menu={menu} groups={groups} overflow={overflow} />}
        </div>
      )}
    </div>
  )
}

/** It stays the same button when its label changes: the user may have pressed it, and the focus is on it. */
function ActionButton({ id, label, primary = false, disabled, title, onSelect }: ToolbarAction) {
  return (
    <button
      type="button"
      className={`ui-button ui-button--${primary ? 'primary' : 'default'}`}
      data-action-id={id}
      disabled={disabled}
      title={title}
      onClick={firstClick(onSelect)}
      onKeyDown={pressOnce}
    >
      {label}
    </button>
  )
}
