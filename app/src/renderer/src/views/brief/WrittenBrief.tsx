import type { BriefTile, DailyBrief } from '#shared/views/brief.ts'
import { Button } from '../../components/Button.tsx'
import { SectionLabel } from '../../components/SectionLabel.tsx'
import type { Navigate } from '../../window/view-ids.ts'
import { type CardActions, DecideFirstCard } from './DecideFirstCard.tsx'
import './WrittenBrief.css'

export interface WrittenBriefProps extends CardActions {
  readonly brief: DailyBrief
  readonly onNavigate: Navigate<'triage' | 'drafts'>
}

/** The summary is as old as it is. All numbers and cards are of this moment. */
export function WrittenBrief({ brief, onNavigate, ...actions }: WrittenBriefProps) {
  const { narrative, tiles, cards } = brief
  return (
    <>
      <p className="brief-narrative selectable" dir="auto">
        {narrative}
      </p>
      <p className="brief-current">Current mailbox · Counts and cards refresh as you work.</p>
      <div className="brief-tiles">
        {tiles.map((tile) => (
          <Tile key={tile.label} tile={tile} onNavigate={onNavigate} />
        ))}
      </div>
      {cards.length > 0 && (
        <section>
          <div className="brief-decide">
            <SectionLabel>Decide first</SectionLabel>
            <Button onClick={() => onNavigate('triage')}>Open triage</Button>
          </div>
          <ul className="brief-cards">
            {cards.map((card) => (
              <li key={card.threadId}>
                <DecideFirstCard card={card} {...actions} />
              </li>
            ))}
          </ul>
        </section>
      )}
    </>
  )
}

function Tile({ tile, onNavigate }: Pick<WrittenBriefProps, 'onNavigate'> & { readonly tile: BriefTile }) {
  const { label, value, note, queue = 'all', view } = tile
  return (
    <button
      type="button"
      className="brief-tile"
      data-zero={value === 0}
      title={`Open ${label.toLowerCase()}`}
      onClick={() => (view ? onNavigate(view) : onNavigate('triage', queue))}
    >
      <span className="brief-tile__value">{value.toLocaleString()}</span>
      <span className="brief-tile__label">{label}</span>
      <span className="brief-tile__note">{note}</span>
    </button>
  )
}
