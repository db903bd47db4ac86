/*
 * Each glyph in the set is drawn at four sizes, with its name beside it except at 12 and 14 px.
 */
import { GLYPHS } from '../src/components/icons/glyphs.tsx'
import { SidebarIcon, type SidebarIconName } from '../src/components/icons/SidebarIcon.tsx'
import { Specimen } from './Specimen.tsx'
import './Icons.css'

/**
 * The list follows GLYPHS, so a new glyph appears here without a change.
 */
const NAMES = Object.keys(GLYPHS) as SidebarIconName[] // a plain object has no other keys

export function Icons() {
  return (
    <>
      {[16, 12, 14, 48].map((size) => (
        <Specimen key={size} name={`${size} px`}>
          {NAMES.map((name) => (
            <span key={name} className="kit-icon">
              <SidebarIcon name={name} size={size} />
              {size !== 12 && size !== 14 && name}
            </span>
          ))}
        </Specimen>
      ))}
    </>
  )
}
