/*
 * Checks that a drop yields the strings of a JSON array, and nothing for other text.
 */
import { expect, test } from 'vitest'
import { droppedIds } from './thread-drag.ts'

test.each([
  ['["t1","t2"]', ['t1', 't2']],
  ['["t1",2,null,["t3"]]', ['t1']],
  ['{"0":"t1","length":1}', []],
  ['"t1"', []],
  ['t1', []],
  ['', []],
])('a drop of %s moves %j', (text, ids) => {
  // Other types answer '["other"]', so a read under the wrong type shows up in the result.
  const data = { getData: (type: string) => (type === 'application/x-tolvane-threads' ? text : '["other"]') }
  expect(droppedIds(data as DataTransfer)).toEqual(ids)
})
