import { useId, useRef, useState } from 'react'
import type { RouteCount, RouteCountsView } from '#shared/views/triage.ts'
import { firstClick } from '../../components/first-click.ts'
import { QuietButton } from '../../components/QuietButton.tsx'
import { useKeptFocus } from '../../hooks/use-kept-focus.ts'
import './RouteFilter.css'

export interface RouteFilterProps {
  /** Stands in front of the chips. */
  readonly label: string
  /** Undefined until they have been read. */
  readonly routes: RouteCountsView | undefined
  /** "branch:" or "vendor:" and a name, as the preferences keep it. Empty for no filter. */
  readonly active: string
  /** The same, for the caller to keep. */
  readonly onSelect: (route: string) => void
  /** Shows the chips only when asked: there can be hundreds. */
  readonly collapsible?: boolean
}

/** Shows the threads of one label that the Sorter has given. As long as it has given none, there is nothing here. */
export function RouteFilter({ label, routes, active, onSelect, collapsible = false }: RouteFilterProps) {
  const branches = optionsOf('branch', routes?.branches)
  const vendors = optionsOf('vendor', routes?.vendors)
  if (branches.length + vendors.length === 0) return null
  const Form = collapsible ? FoldingFilter : PlainFilter
  return <Form {...{ label, branches, vendors, active, onSelect }} />
}

interface RouteOption extends RouteCount {
  readonly route: string
}

interface FormProps extends Pick<RouteFilterProps, 'label' | 'active' | 'onSelect'> {
  readonly branches: readonly RouteOption[]
  readonly vendors: readonly RouteOption[]
}

function PlainFilter({ label, branches, vendors, ...selection }: FormProps) {
  const filter = useRef<HTMLDivElement>(null)
  useKeptFocus(filter) // "clear" goes with its own press
  return (
    <div ref={filter} className="route-filter route-filter__chips">
      <span className="route-filter__label">{label}</span>
      <Chips options={[...branches, ...vendors]} {...selection} />
      <Clear {...selection} />
    </div>
  )
}

function FoldingFilter({ label, branches, vendors, ...selection }: FormProps) {
  const [isOpen, setIsOpen] = useState(false)
  const filter = useRef<HTMLDivElement>(null)
  const panel = useId()
  useKeptFocus(filter)
  const count = branches.length + vendors.length
  const selected = [...branches, ...vendors].find(({ route }) => route === selection.active)
  return (
    <div ref={filter} className="route-filter">
      <div className="route-filter__bar">
        <button
          type="button"
          className="route-filter__fold"
          aria-expanded={isOpen}
          aria-controls={panel}
          onClick={firstClick(() => setIsOpen(!isOpen))}
        >
          <span className="route-filter__chevron" aria-hidden="true">
            ›
          </span>
          <span className="route-filter__label">{label}</span>
          <span className="route-filter__count">{`${count.toLocaleString()} label${count === 1 ? '' : 's'}`}</span>
          <span>{isOpen ? 'Hide labels' : 'Show labels'}</span>
        </button>
        {!isOpen && selected && (
          <span className="route-filter__selected" title={`Filtering by ${selected.name}`}>
            <Label option={selected} />
          </span>
        )}
        <Clear {...selection} />
      </div>
      {isOpen && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
        <div id={panel} className="route-filter__panel" role="group" aria-label={`${label} labels`}>
          <ChipGroup name="Branches" options={branches} {...selection} />
          <ChipGroup name="Vendors" options={vendors} {...selection} />
        </div>
      )}
    </div>
  )
}

interface ChipsProps extends Pick<RouteFilterProps, 'active' | 'onSelect'> {
  readonly options: readonly RouteOption[]
}

function ChipGroup({ name, ...chips }: ChipsProps & { readonly name: string }) {
  if (chips.options.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="route-filter__group" role="group" aria-label={name}>
      <span className="route-filter__label" aria-hidden="true">
        {name}
      </span>
      <div className="route-filter__chips">
        <Chips {...chips} />
      </div>
    </div>
  )
}

function Chips({ options, active, onSelect }: ChipsProps) {
  return options.map((option) => {
    const isActive = option.route === active
    return (
      <button
        key={option.route}
        type="button"
        className="route-filter__chip"
        aria-pressed={isActive}
        data-active={isActive || undefined}
        onClick={firstClick(() => onSelect(isActive ? '' : option.route))}
      >
        <Label option={option} />
      </button>
    )
  })
}

function Label({ option: { name, threads } }: { readonly option: RouteOption }) {
  return (
    <>
      <bdi className="route-filter__name">{name}</bdi> <span className="route-filter__count">{threads}</span>
    </>
  )
}

function Clear({ active, onSelect }: Pick<RouteFilterProps, 'active' | 'onSelect'>) {
  return active !== '' && <QuietButton onClick={() => onSelect('')}>clear</QuietButton>
}

/** A branch and a vendor of one name stay two labels. */
function optionsOf(kind: 'branch' | 'vendor', counts: readonly RouteCount[] = []): RouteOption[] {
  return counts.map((count) => ({ ...count, route: `${kind}:${count.name}` }))
}
