import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { quietSystem } from '../../testing/quiet-system.ts'
import { CommandPalette } from './CommandPalette.tsx'

let fake: FakeBridge
const events: string[] = []
const note =
  (name: string) =>
  (...args: unknown[]) =>
    void events.push([name, ...args].join(' '))

beforeEach(() => {
  vi.useFakeTimers()
  events.length = 0
  fake = new FakeBridge({ ...quietSystem(), activity: () => [] })
  vi.stubGlobal('tolvane', fake.tolvane)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function Frame() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <button type="button" onClick={() => setOpen(true)}>
        Open
      </button>
      <CommandPalette
        open={open}
        onClose={() => setOpen(false)}
        hasBriefToday={false}
        veskEnabled
        onNavigate={note('go')}
        onRefresh={note('refresh')}
        onAskVesk={note('vesk')}
        onSearchMail={(words) => note('search')(words, document.activeElement?.textContent)}
        onNewMessage={note('message')}
      />
    </>
  )
}

const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))
const field = () => screen.getByRole('combobox')
const press = async (key: string, more = {}) => {
  fireEvent.keyDown(field(), { key, ...more })
  await pass()
}
const type = (text: string) => fireEvent.change(field(), { target: { value: text } })

async function openPalette() {
  render(<Frame />)
  const opener = screen.getByText('Open')
  opener.focus()
  fireEvent.click(opener)
  await pass()
}

test('free text is searched for once the palette has gone and the focus is back', async () => {
  await openPalette()
  expect(document.activeElement).toBe(field())
  type(' fuel surcharge ')
  await press('Enter')
  expect(events).toEqual([])
  await pass(200)
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(events).toEqual(['search fuel surcharge Open'])
})

test('a failure stays to be read, and the Enter that answers it runs nothing', async () => {
  await openPalette()
  const syncs = fake.hold('syncNow')
  type('sync')
  await press('Enter')
  await press('Enter')
  expect(screen.getByText('Syncing…')).toBeTruthy()
  expect(syncs).toHaveLength(1)
  syncs[0].answer(null)
  await pass()
  expect(screen.getByRole('alert').textContent).toContain('A sync is running already.')
  await press('Enter')
  await pass(200)
  expect(syncs).toHaveLength(1)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('what ends after the palette was closed refreshes, and pulls nobody away', async () => {
  await openPalette()
  const checks = fake.hold('generateBrief')
  type("build today's brief")
  await press('Enter')
  await press('k', { ctrlKey: true })
  await pass(200)
  expect(screen.queryByRole('dialog')).toBeNull()
  checks[0].answer({})
  await pass()
  expect(events).toEqual(['refresh'])
})
