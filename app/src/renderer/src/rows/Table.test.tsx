/*
 * Renders one small table with and without column names and checks the roles and class names that
 * come out. Both tests share `draw`, whose second row brings a role of its own.
 */
import { render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { Table, TableRow } from './Table.tsx'

function draw(headers?: string[]) {
  render(
    <Table label="Tasks" headers={headers}>
      <TableRow className="task-row" style={{ display: 'grid' }}>
        <b>Call Ana</b>
        <i>Friday</i>
      </TableRow>
      <TableRow role="button" last>
        More
      </TableRow>
    </Table>,
  )
}

test.each([undefined, []])('rows without column names are a list', (headers) => {
  draw(headers)
  expect(screen.getByRole('list', { name: 'Tasks' })).toBeTruthy()
  // `getByRole` throws on a second match, so this also proves that the other row's `button`
  // replaces `listitem`.
  expect(screen.getByRole('listitem').className).toBe('data-table__row task-row')
  expect(screen.getByRole('button', { name: 'More' })).toBeTruthy()
})

test('rows with column names are a table of cells', () => {
  draw(['What', 'When'])
  expect(screen.getByRole('table', { name: 'Tasks' })).toBeTruthy()
  expect(screen.getAllByRole('columnheader').map((name) => name.textContent)).toEqual(['What', 'When'])
  // The header and the first row; the `button` row doesn't count, though its text still gets a
  // cell.
  expect(screen.getAllByRole('row')).toHaveLength(2)
  expect(screen.getAllByRole('cell').map((cell) => cell.textContent)).toEqual(['Call Ana', 'Friday', 'More'])
})
