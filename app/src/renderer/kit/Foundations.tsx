/*
 * Design tokens are shown as they look in use: surfaces with text on them, role colours, borders,
 * shadows, type sizes and the logo. Most lists hold the names of CSS variables without the leading
 * dashes, and each name serves as key, as label and as part of a var() expression. A misspelt name
 * therefore raises no error, but leaves its swatch without the style.
 */
import { color } from '@tolvane/ui/color.ts'
import logo from '@tolvane/ui/logo.svg'
import { Specimen } from './Specimen.tsx'
import './Foundations.css'

const SURFACES = ['bg', 'surface-panel', 'surface-card', 'surface-raised', 'surface-input', 'surface-reading']
/**
 * Kept apart from SURFACES because 'text-faint' is left out on these. The six surfaces above show
 * five texts each, these three show four.
 */
const LIT_SURFACES = ['surface-overlay', 'surface-active', 'surface-hover']
const TEXTS = ['text', 'text-bright', 'text-muted', 'text-dim', 'text-faint']
/**
 * These are looked up in the imported color object instead of being put into var(). The literal
 * types from 'as const' let the compiler check that each role is a key of it.
 */
const ROLES = ['accent', 'decision', 'waiting', 'ok'] as const
const BORDERS = ['border-subtle', 'border', 'border-strong', 'border-input', 'border-overlay']
const SHADOWS = ['shadow-card', 'shadow-reading', 'shadow-menu', 'shadow-overlay']
/**
 * Completed to --text-figure and so on. The mono size is not in the list, since its sample also
 * needs another font family and has its own paragraph.
 */
const SIZES = ['figure', 'heading', 'title', 'base', 'sm', 'xs', 'label']

export function Foundations() {
  return (
    <>
      <Specimen name="Surfaces and text">
        {[...SURFACES, ...LIT_SURFACES].map((surface) => (
          <div key={surface} className="swatch" style={{ background: `var(--${surface})` }}>
            <span className="swatch__name">{surface}</span>
            {TEXTS.filter((text) => text !== 'text-faint' || !LIT_SURFACES.includes(surface)).map((text) => (
              <span key={text} style={{ color: `var(--${text})` }}>
                {text}
              </span>
            ))}
          </div>
        ))}
      </Specimen>
      <Specimen name="Roles">
        {ROLES.map((role) => (
          <div key={role} className="swatch" style={{ background: 'var(--surface-card)', color: color[role] }}>
            <span className="swatch__bar" style={{ background: color[role] }} />
            {role}
          </div>
        ))}
      </Specimen>
      <Specimen name="Borders">
        {BORDERS.map((border) => (
          <div key={border} className="swatch" style={{ borderColor: `var(--${border})` }}>
            {border}
          </div>
        ))}
      </Specimen>
      <Specimen name="Shadows">
        {SHADOWS.map((shadow) => (
          <div key={shadow} className="swatch swatch--raised" style={{ boxShadow: `var(--${shadow})` }}>
            {shadow}
          </div>
        ))}
      </Specimen>
      <Specimen name="Type" stacked>
        {SIZES.map((size) => (
          <p key={size} className="selectable" style={{ fontSize: `var(--text-${size})` }}>
            {size}: the supplier moved the delivery to Thursday, 14:30
          </p>
        ))}
        <p className="selectable" style={{ fontFamily: 'var(--font-mono)', fontSize: 'var(--text-mono)' }}>
          mono: 1,284 threads · synced 2m ago · Ελληνικά · Кириллица
        </p>
      </Specimen>
      <Specimen name="Logo">
        {[16, 20, 28, 64].map((size) => (
          <img key={size} src={logo} width={size} height={size} alt="" />
        ))}
      </Specimen>
    </>
  )
}
