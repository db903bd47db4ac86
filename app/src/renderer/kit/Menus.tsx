/*
 * A menu is shown twice: once as a fixed surface with each kind of row, and once as a real context
 * menu on rows and on buttons in the four corners. The fixed one does nothing when pressed. The
 * corners are there because a menu opened at the edge of the window has the least room.
 */
import { Card } from '../src/components/Card.tsx'
import { SidebarIcon } from '../src/components/icons/SidebarIcon.tsx'
import { MenuLabel } from '../src/components/menu/MenuLabel.tsx'
import { MenuRow } from '../src/components/menu/MenuRow.tsx'
import { MenuSeparator } from '../src/components/menu/MenuSeparator.tsx'
import { Specimen } from './Specimen.tsx'
import { useRowMenu } from './use-row-menu.tsx'
import './Menus.css'

export function Menus() {
  // One call serves the three rows and the four corner buttons, which all spread the same props.
  // They share one menu and one last choice, so row.menu is rendered just once, at the end.
  const row = useRowMenu()
  return (
    <>
      <Specimen name="Menu">
        <div className="app-menu-surface" style={{ width: 248 }}>
          <MenuLabel>Sort this section</MenuLabel>
          <MenuRow check onClick={() => {}}>
            By hand
          </MenuRow>
          <MenuRow check={false} hint="12" onClick={() => {}}>
            By volume
          </MenuRow>
          <MenuRow hint="⌘ K" onClick={() => {}}>
            With a key
          </MenuRow>
          <MenuSeparator />
          <MenuRow disabled onClick={() => {}}>
            Disabled
          </MenuRow>
          <MenuRow danger onClick={() => {}}>
            Remove section
          </MenuRow>
        </div>
      </Specimen>
      <Specimen name="Context menu" stacked>
        <Card style={{ padding: 0 }}>
          {['Delivery moved to Thursday', 'Invoice 2044', 'Lunch?'].map((subject) => (
            <div key={subject} className="kit-row" {...row.props}>
              {subject}
              <button type="button">A control in the row</button>
            </div>
          ))}
        </Card>
        <p className="kit-chosen">
          Right-click a row or a corner of the window, or press Shift+F10 on a control. Chosen: {row.chosen}
        </p>
      </Specimen>
      {['top left', 'top right', 'bottom left', 'bottom right'].map((corner) => (
        <button key={corner} type="button" className="kit-corner" data-corner={corner} {...row.props}>
          <SidebarIcon name="dots" />
        </button>
      ))}
      {row.menu}
    </>
  )
}
