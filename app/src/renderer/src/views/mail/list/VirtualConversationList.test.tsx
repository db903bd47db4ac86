/*
 * Renders the list and reads it through its accessible parts: the text of a row's button and the
 * label of its checkbox. The cases differ from the fixture conversation in the fields they name,
 * and a last test covers a list without rows.
 */
import { render, screen, within } from '@testing-library/react'
import { conversation } from '@tolvane/testkit/page/conversation.ts'
import { createRef } from 'react'
import { expect, test } from 'vitest'
import type { ConversationView } from '#shared/views/mailbox.ts'
import { formatWhen } from '../../../components/format-when.ts'
import { VirtualConversationList } from './VirtualConversationList.tsx'

/**
 * The route names the branch in lower case, which is why the row with branch 'Kelby' and vendor
 * 'Pellmont' ends in Pellmont alone.
 */
function show(rows: readonly ConversationView[], showEmpty = true): void {
  const ignore = () => {}
  const events = { onOpen: ignore, onCheck: ignore, onDrag: ignore }
  const list = { rows, showEmpty, selected: undefined, checked: new Set<string>(), route: 'branch:kelby' }
  render(<VirtualConversationList {...list} {...events} listRef={createRef()} />)
}

test.each([
  [{}, 'Ana KellerRacks for hall 2 — They could start on the 23rd.', 'Select Racks for hall 2 from Ana Keller'],
  [
    { unread: true, messageCount: 3, senderName: '', subject: null, preview: '======== &amp; &lt;b&gt;' },
    'Unread. ana@example.org(no subject) 3 — & <b>',
    'Select conversation from ana@example.org',
  ],
  [
    {
      senderName: null,
      senderAddress: null,
      preview: `-------- ${'x'.repeat(41)}`,
      branch: 'Kelby',
      vendor: 'Pellmont',
    },
    'Unknown senderRacks for hall 2 — …Pellmont',
    'Select Racks for hall 2 from unknown sender',
  ],
  [{ preview: '--------' }, 'Ana KellerRacks for hall 2', 'Select Racks for hall 2 from Ana Keller'],
])('%j reads as one line', (more, line, box) => {
  const shown = conversation(more)
  show([shown])
  const row = within(screen.getByRole('article'))
  // textContent joins the parts without a space, so sender and subject run together in the
  // expected line.
  expect(row.getByRole('button').textContent).toBe(line + formatWhen(shown.receivedAt))
  expect(row.getByRole('checkbox').getAttribute('aria-label')).toBe(box)
})

test('an empty list says so only when that is known', () => {
  show([], false)
  expect(screen.getByRole('region').textContent).toBe('')
  // This adds a second list to the page. The region has to be looked up before it, since two would
  // match afterwards.
  show([])
  expect(screen.getByText('No conversations match this view.')).toBeTruthy()
})
