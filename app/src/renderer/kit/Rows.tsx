/*
 * Shows the containers that rows live in: a plain list, a table with headers, a spine with
 * sections, and the bars that float over a list. The same three sample rows fill the list and two
 * sections of the spine, so one look can be compared across containers. Only the floating bars
 * have state and react to their buttons; the other buttons here have no handler.
 */
import { color } from '@tolvane/ui/color.ts'
import { useState } from 'react'
import { Button } from '../src/components/Button.tsx'
import { Pill } from '../src/components/Pill.tsx'
import { BulkBar, BulkCount } from '../src/rows/BulkBar.tsx'
import { RowActions, SwapSlot } from '../src/rows/RowActions.tsx'
import { useRowMenu } from '../src/rows/row-menu/use-row-menu.tsx'
import { SectionRule } from '../src/rows/SectionRule.tsx'
import { Spine, SpineRow } from '../src/rows/Spine.tsx'
import { Table, TableRow } from '../src/rows/Table.tsx'
import { RowCells } from './RowCells.tsx'
import { Specimen } from './Specimen.tsx'
import '../src/rows/list-end.css'

/**
 * The subjects double as React keys, so they have to differ from each other.
 */
const SUBJECTS = ['Delivery moved to Thursday', 'Invoice 2044 is overdue', 'Lunch on Friday?']
/**
 * The header and both table rows take this same grid, which keeps their columns in line. The
 * shares are 2, 1 and 1 of 4, so the first column gets about half of the width.
 */
const COLUMNS = { display: 'grid', gridTemplateColumns: '2fr 1fr 1fr', alignItems: 'center' }

export function Rows() {
  return (
    <>
      <Specimen name="List" stacked>
        <Subjects />
        <div className="load-more-row">
          <Button>Load 50 more</Button>3 of 120
        </div>
        <p className="pagination-limit-note">These are the latest 500. Search for older ones.</p>
      </Specimen>
      <Specimen name="Table" stacked>
        <Table label="Routes" headers={['Agent', 'Route', 'Cost']} headerStyle={COLUMNS}>
          <TableRow style={COLUMNS}>
            <span>Reviewer</span>
            <span>Command line</span>
            <span>—</span>
          </TableRow>
          <TableRow style={COLUMNS} last>
            <span>Drafter</span>
            <span>API</span>
            <span>1.20¢</span>
          </TableRow>
        </Table>
      </Specimen>
      <Specimen name="Spine" stacked>
        <Spine>
          <SpineRow node={{ label: 'Overdue', tone: color.decision, note: '3 threads' }}>
            <Subjects />
          </SpineRow>
          <SpineRow node={{ label: 'Today', tone: color.waiting, note: '3 threads' }}>
            <Subjects />
          </SpineRow>
          <SpineRow node={{ label: 'No deadline' }}>
            <SectionRule label="Can wait" note="12" action={<Button>Show</Button>} />
          </SpineRow>
        </Spine>
      </Specimen>
      <RowCells />
      <Specimen name="Floating bars">
        <Bars />
      </Specimen>
    </>
  )
}

/**
 * Puts both kinds of row actions side by side: the first row has them on their own, the others in
 * a slot shared with a pill. With three subjects, index 2 is the one marked as last.
 */
function Subjects() {
  return (
    <Table>
      {SUBJECTS.map((subject, index) => (
        <TableRow
          key={subject}
          data-row="1"
          tabIndex={0}
          last={index === SUBJECTS.length - 1}
          style={{ position: 'relative', display: 'flex', justifyContent: 'space-between' }}
        >
          {subject}
          {index === 0 ? (
            <RowActions>
              <Button>Close</Button>
            </RowActions>
          ) : (
            <SwapSlot>
              <Pill>waiting</Pill>
              <RowActions variant="swap">
                <Button>Close</Button>
                <Button>Reply</Button>
              </RowActions>
            </SwapSlot>
          )}
        </TableRow>
      ))}
    </Table>
  )
}

/**
 * Selection is a plain toggle kept here, while progress, result and failure go through the row
 * menu hook. What the hook has to show comes back as overlays, so they must stay in the returned
 * markup.
 */
function Bars() {
  const [selected, setSelected] = useState(false)
  const { busy, busyWhile, report, overlays } = useRowMenu({ onChanged() {} })
  // Handed over as a function, not as a running promise, so the three seconds start when busyWhile
  // calls it. The failure button passes a function too, one whose promise is rejected at once.
  const wait = () => new Promise((resolve) => setTimeout(resolve, 3000))
  return (
    <>
      <Button onClick={() => setSelected(!selected)}>Selection</Button>
      <Button disabled={busy} focusableWhenDisabled onClick={() => busyWhile(wait, { note: 'Reviewing 6 threads…' })}>
        Progress
      </Button>
      <Button onClick={() => report('6 threads reviewed, 2 need you.', { label: 'Show them', run() {} })}>
        Result
      </Button>
      <Button onClick={() => busyWhile(() => Promise.reject(new Error('The model did not answer.')))}>Failure</Button>
      {selected && (
        <BulkBar>
          <BulkCount>3 selected</BulkCount>
          <Button>Done</Button>
          <Button tone="danger">Hide</Button>
        </BulkBar>
      )}
      {overlays}
    </>
  )
}
