import { fireEvent, render, screen, within } from '@testing-library/react'
import { useState } from 'react'
import { expect, test } from 'vitest'
import type { RouteCountsView } from '#shared/views/triage.ts'
import { RouteFilter } from './RouteFilter.tsx'

const counts = (...names: string[]) => names.map((name, place) => ({ name, threads: names.length - place }))
const NONE: RouteCountsView = { branches: [], vendors: [] }

function Filter({ routes, active: initial = '' }: { routes: RouteCountsView; active?: string }) {
  const [active, setActive] = useState(initial)
  return <RouteFilter label="Filter by label" routes={routes} active={active} onSelect={setActive} collapsible />
}

const fold = () => screen.getByRole('button', { name: /Filter by label/ })
const button = (name: string) => screen.getByRole('button', { name })
const pressed = () => screen.getAllByRole('button', { pressed: true }).map(({ textContent }) => textContent)

test('without any label there is no filter, whatever was chosen', () => {
  const { container } = render(<Filter routes={NONE} active="branch:Lagos" />)
  expect(container.textContent).toBe('')
})

test('many labels begin folded, and the chosen one shows', () => {
  const names = Array.from({ length: 1500 }, (_, place) => `Vendor ${place}`)
  render(<Filter routes={{ ...NONE, vendors: counts(...names) }} active="vendor:Vendor 1" />)
  expect(fold()).toMatchObject({ ariaExpanded: 'false' })
  expect(fold().textContent).toContain('1,500 labelsShow labels')
  expect(screen.getByTitle('Filtering by Vendor 1').textContent).toBe('Vendor 1 1499')
  expect(screen.queryAllByRole('button', { pressed: false })).toEqual([])
})

test('a branch and a vendor of one name are two labels, and a second press takes the choice back', async () => {
  render(<Filter routes={{ branches: counts('Lagos', 'Lima'), vendors: counts('Lagos') }} />)
  fold().click()
  const vendors = within(await screen.findByRole('group', { name: 'Vendors' }))
  vendors.getByRole('button', { name: 'Lagos 1' }).click()
  await screen.findByRole('button', { pressed: true })
  expect(pressed()).toEqual(['Lagos 1'])
  for (const detail of [1, 2]) fireEvent.click(button('Lima 1'), { detail }) // a double click chooses, too
  await expect.poll(pressed).toEqual(['Lima 1'])
  button('Lima 1').click()
  await expect.poll(() => screen.queryByRole('button', { pressed: true })).toBeNull()
})

test('a label without threads can still be cleared, which keeps the focus', async () => {
  render(<Filter routes={{ ...NONE, vendors: counts('Kestrel') }} active="vendor:Gone" />)
  button('clear').focus()
  button('clear').click()
  await expect.poll(() => screen.queryByRole('button', { name: 'clear' })).toBeNull()
  await expect.poll(() => document.activeElement).toBe(fold())
})
