import { domainOf, initialsOf, senderName } from '../sender-groups.ts'
import './SenderTile.css'

export interface SenderTileProps {
  readonly name: string | undefined
  readonly address: string | undefined
  /** This sender waits for the user. */
  readonly emphasis?: boolean
  /** Of the square, in px. */
  readonly size?: number
  /** All on one line, in place of the domain under the name. */
  readonly inline?: boolean
  /** The square with them. */
  readonly initials?: boolean
}

/** Who wrote. Anybody can sign with any name, so the domain always stands beside it. */
export function SenderTile(props: SenderTileProps) {
  const { name, address, emphasis = false, size = 22, inline = false, initials = true } = props
  const label = senderName(name, address)
  const domain = domainOf(address)
  return (
    <span className="sender-tile" data-emphasis={emphasis} data-inline={inline}>
      {initials && (
        <span className="sender-tile__initials" style={{ width: size, lineHeight: `${size}px` }} aria-hidden="true">
          {initialsOf(label)}
        </span>
      )}
      <span className="sender-tile__who">
        <bdi className="sender-tile__name" title={address}>
          {label}
        </bdi>
        {domain && inline && (
          <span className="sender-tile__dot" aria-hidden="true">
            ·
          </span>
        )}
        {domain && <span className="sender-tile__domain">{domain}</span>}
      </span>
    </span>
  )
}
