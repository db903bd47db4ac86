/*
 * Frames one sample under its name, and is the shared wrapper for the pages of samples.
 */
import type { ReactNode } from 'react'
import { SectionLabel } from '../src/components/SectionLabel.tsx'
import './Specimen.css'

export interface SpecimenProps {
  readonly name: string
  /** Under each other, for parts that take the whole width. */
  readonly stacked?: boolean
  readonly children: ReactNode
}

export function Specimen({ name, stacked = false, children }: SpecimenProps) {
  // React writes data-stacked as "true" or "false", so styles must compare the value, not just its
  // presence.
  return (
    <section className="specimen">
      <SectionLabel>{name}</SectionLabel>
      <div className="specimen__content" data-stacked={stacked}>
        {children}
      </div>
    </section>
  )
}
