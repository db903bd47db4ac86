import { beforeEach } from 'vitest'

/**
 * Tests of one window go on where the one before has left it. After a failure each would wait for minutes for what can't
 * come any more.
 */
let hasFailed = false
beforeEach(({ skip, onTestFailed }) => {
  skip(hasFailed, 'an earlier test of this file has failed')
  onTestFailed(() => {
    hasFailed = true
  })
})
