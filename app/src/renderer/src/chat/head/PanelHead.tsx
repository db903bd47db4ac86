import { firstClick } from '../../components/first-click.ts'
import { SidebarIcon } from '../../components/icons/SidebarIcon.tsx'
import { LIST_ID } from './ChatList.tsx'
import './PanelHead.css'

export interface PanelHeadProps {
  readonly title: string
  /** Whether the list of conversations is open. Undefined where there is none. */
  readonly isListing: boolean | undefined
  readonly onToggleList: () => void
  readonly isExpanded: boolean
  readonly onToggleExpanded: () => void
  readonly onClose: () => void
}

export function PanelHead(props: PanelHeadProps) {
  const { title, isListing, onToggleList, isExpanded, onToggleExpanded, onClose } = props
  const sizeLabel = isExpanded ? 'Restore compact chat' : 'Expand chat'
  return (
    <header className="panel-head">
      <span className="panel-head__mark" aria-hidden="true">
        V
      </span>
      <div className="panel-head__titles">
        <strong>Ask Vesk</strong>
        {isListing === undefined ? (
          <span className="panel-head__title" title={title} dir="auto">
            {title}
          </span>
        ) : (
          <button
            type="button"
            className="panel-head__title"
            title={title}
            aria-label="Switch conversation"
            aria-expanded={isListing}
            aria-controls={isListing ? LIST_ID : undefined}
            onClick={firstClick(onToggleList)}
          >
            <span dir="auto">{title}</span> {isListing ? '⌃' : '⌄'}
          </button>
        )}
      </div>
      <button
        type="button"
        className="panel-head__button"
        title={sizeLabel}
        aria-label={sizeLabel}
        onClick={firstClick(onToggleExpanded)}
      >
        <SidebarIcon name={isExpanded ? 'collapse' : 'expand'} size={15} />
      </button>
      <button type="button" className="panel-head__button" aria-label="Close" onClick={onClose}>
        <SidebarIcon name="close" size={15} />
      </button>
    </header>
  )
}
