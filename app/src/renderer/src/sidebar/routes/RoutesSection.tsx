import { useState } from 'react'
import type { RouteList } from '#shared/views/preferences.ts'
import { Section, type SectionProps } from '../Section.tsx'
import { RouteTools } from './RouteTools.tsx'

export interface RoutesSectionProps extends Omit<SectionProps, 'count' | 'tools' | 'query'> {
  readonly list: RouteList
  /** The rows of each list that are not hidden. */
  readonly sizes: Readonly<Record<RouteList, number>>
  readonly onShowList: (list: RouteList) => void
}

/** The Sorter's labels, which can be many: one of the two lists at a time, with a search. */
export function RoutesSection({ list, sizes, onShowList, ...section }: RoutesSectionProps) {
  const [queries, setQueries] = useState({ branches: '', vendors: '' })
  const query = queries[list]
  return (
    <Section
      {...section}
      count={sizes.branches + sizes.vendors}
      query={query}
      tools={
        <RouteTools
          list={list}
          sizes={sizes}
          onShowList={onShowList}
          query={query}
          onSearch={(text) => setQueries({ ...queries, [list]: text })}
        />
      }
    />
  )
}
