/*
 * Draws one row per stage with its model, the reason for the call and a dot for whether its
 * provider can be used. The headings are there for screen readers alone.
 */
import { color } from '@tolvane/ui/color.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import { Dot } from '../../../components/Dot.tsx'
import './RouteTable.css'

/**
 * Rows are keyed by stage, so a stage may occur just once in `routes`. Unlike the provider list,
 * routes that share a provider each keep their row.
 */
export function RouteTable({ routes }: { readonly routes: readonly ProviderRoute[] }) {
  return (
    <table className="route-table">
      <thead className="screen-reader-only">
        <tr>
          <th>Stage</th>
          <th>Model</th>
          <th>Why</th>
        </tr>
      </thead>
      <tbody>
        {routes.map(({ stage, stageName, available, model, why }) => (
          <tr key={stage} data-available={available}>
            <td className="route-table__stage">
              <Dot
                color={available ? color.ok : color.warn}
                title={available ? 'Route is usable' : 'Its provider is not connected'}
              />{' '}
              {stageName}
            </td>
            <td className="route-table__model">{model}</td>
            <td className="route-table__why">{why}</td>
          </tr>
        ))}
      </tbody>
    </table>
  )
}
