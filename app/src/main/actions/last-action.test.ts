import { addDays, localDay } from '@tolvane/core/days.ts'
import { expect, test } from 'vitest'
import { agentsApp } from '../agents/testing/agents-app.ts'

test('the last action on a thread is what the user did, until an agent judges it anew', async () => {
  const { tolvane, route, services, receive } = agentsApp()
  const [today, tomorrow] = [localDay(new Date()), addDays(localDay(new Date()), 1)]
  route.know('the list', { category: 'waiting', urgency_score: 50, confidence: 0.9, reply_by: tomorrow })
  const judge = async () => {
    receive('Rates')
    await tolvane.runReviewer()
    return services.journal.recent(1, 'reviewer')[0]?.id
  }
  /** What the menu of the thread's row offers to take back in Triage, on the Board and in the Calendar. */
  const offered = async () => {
    const [row] = await tolvane.triageQueue()
    const [card] = (await tolvane.board()).flatMap(({ cards }) => cards)
    const { entries } = await tolvane.calendarRange({
      startDay: today,
      endDay: addDays(today, 7),
      includeCompleted: false,
    })
    return [row?.undoableActionId, card?.actionId, entries[0]?.actionId]
  }

  const judged = await judge()
  expect(await offered()).toEqual([judged, judged, judged])
  const marked = await tolvane.markThreadUnread('Rates', true)
  expect(await offered()).toEqual([marked, marked, marked])
  await tolvane.undoAction(marked ?? '')
  expect(await offered()).toEqual([judged, judged, judged])

  const snoozed = await tolvane.snoozeThread('Rates', 'tomorrow')
  expect(await offered()).toEqual([undefined, snoozed, snoozed])
  const anew = await judge()
  expect(await offered()).toEqual([anew, anew, anew])
})
