// biome-ignore-all lint/a11y/useSemanticElements: the elements of a table don't let a row lay out its own columns
// biome-ignore-all lint/a11y/useFocusableInteractive: these roles only order what is read
import { Children, type ComponentProps, type CSSProperties, createContext, type ReactNode, useContext } from 'react'
import './Table.css'

export interface TableProps {
  /** Where no heading names it. */
  readonly label?: string
  /** Column names make it a table. Without any it is a list. */
  readonly headers?: readonly string[]
  /** Gives the header the columns of the rows. */
  readonly headerStyle?: CSSProperties
  readonly children: ReactNode
}

const TableMode = createContext<'list' | 'table'>('list')

export function Table({ label, headers = [], headerStyle, children }: TableProps) {
  if (headers.length === 0) {
    return (
      <div className="data-table" role="list" aria-label={label}>
        <TableMode value="list">{children}</TableMode>
      </div>
    )
  }
  const columns = { gridTemplateColumns: `repeat(${headers.length}, 1fr)`, ...headerStyle }
  return (
    <div className="data-table" role="table" aria-label={label}>
      <div className="data-table__header" role="row" style={columns}>
        {headers.map((name) => (
          <span key={name} role="columnheader">
            {name}
          </span>
        ))}
      </div>
      <div role="rowgroup">
        <TableMode value="table">{children}</TableMode>
      </div>
    </div>
  )
}

export interface TableRowProps extends ComponentProps<'div'> {
  /** The table's own edge closes it. */
  readonly last?: boolean
}

/** The caller's style lays its columns out. */
export function TableRow({ last = false, className, children, ...rest }: TableRowProps) {
  const isTable = useContext(TableMode) === 'table'
  const cells = Children.map(children, (child) => (
    <div className="data-table__cell" role="cell">
      {child}
    </div>
  ))
  return (
    <div
      role={isTable ? 'row' : 'listitem'}
      {...rest}
      className={['data-table__row', className].filter(Boolean).join(' ')}
      data-last={last}
    >
      {isTable ? cells : children}
    </div>
  )
}
