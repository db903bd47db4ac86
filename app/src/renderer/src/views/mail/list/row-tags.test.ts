/*
 * Checks which tags a conversation gets and in which order, with and without a route that already
 * names its branch or vendor.
 */
import { expect, test } from 'vitest'
import { rowTags } from './row-tags.ts'

const ordinary = { status: 'active', branch: null, vendor: null, draftState: null } as const
const routed = { ...ordinary, branch: 'Kelby', vendor: 'Pellmont' }
/**
 * Branch and vendor share a name here, so the route 'vendor:Kelby' has to match on the kind as
 * well: it drops the vendor tag and leaves the branch.
 */
const alike = { ...ordinary, status: 'waiting', branch: 'Kelby', vendor: 'Kelby', draftState: 'send_unknown' } as const

test.each([
  [ordinary, '', []],
  [{ ...ordinary, status: 'awaiting_me' } as const, '', ['status awaiting me']],
  [alike, '', ['status waiting', 'branch Kelby', 'vendor Kelby', 'draft Draft send_unknown']],
  [routed, 'branch:kelby', ['vendor Pellmont']],
  [routed, 'vendor:PELLMONT', ['branch Kelby']],
  [routed, 'branch:Kelby North', ['branch Kelby', 'vendor Pellmont']],
  [{ ...alike, status: 'active', draftState: null } as const, 'vendor:Kelby', ['branch Kelby']],
])('%j in the route "%s" has the tags %j', (row, route, tags) => {
  expect(rowTags(row, route).map(({ kind, label }) => `${kind} ${label}`)).toEqual(tags)
})
