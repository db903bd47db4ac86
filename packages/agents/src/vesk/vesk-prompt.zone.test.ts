import { expect, test } from 'vitest'
import { renderForChat } from './vesk-prompt.ts'

test('Vesk reads the days that the user sees', () => {
  process.env.TZ = 'Europe/Berlin'
  const justAfterMidnight = '2026-08-20T22:05:00.000Z'
  const nothing = { status: 'open', owner: null, threadId: null, threadSubject: null, details: null }
  const notes = [{ createdAt: justAfterMidnight, body: 'She called.' }]
  const task = { title: 'Call Ana', dueAt: justAfterMidnight, notes, ...nothing }
  const now = new Date(justAfterMidnight)
  const prompt = renderForChat({ now, history: [], question: 'When?', task, thread: null, mentioned: [] })
  expect(prompt.match(/\d{4}-\d\d-\d\d/g)).toEqual(['2026-08-21', '2026-08-21', '2026-08-21'])
})
