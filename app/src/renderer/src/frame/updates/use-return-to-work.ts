import { useEffect, useEffectEvent, useState } from 'react'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import { rememberUpdateView } from '../../window/resume.ts'
import { focusOf } from '../navigation/navigation.ts'
import type { Navigation } from '../navigation/use-navigation.ts'
import { restoreUpdateResume } from './resume-record.ts'

/**
 * The first start after an update goes on where the user was when they installed it. Gives whether this window does, and
 * undefined until that is known.
 */
export function useReturnToWork(
  version: string | undefined,
  connection: ConnectionStatus | undefined,
  navigation: Navigation,
): boolean | undefined {
  const { view, navigate } = navigation
  const focus = focusOf(navigation)
  useEffect(() => rememberUpdateView(view, focus), [view, focus])

  const [hasReturned, setReturned] = useState<boolean>()
  const accountId = connection?.account?.email
  const goBack = useEffectEvent((toVersion: string, withAccount: string) => {
    const place = restoreUpdateResume(toVersion, withAccount)
    if (place) navigate(place.view, place.focus)
    setReturned(place !== undefined)
  })
  useEffect(() => {
    if (version && accountId && hasReturned === undefined) goBack(version, accountId)
  }, [version, accountId, hasReturned])
  return connection && !accountId ? false : hasReturned
}
