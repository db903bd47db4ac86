import { expect, test } from 'vitest'
import { openApp } from './testing/open-app.ts'

test('an agent’s settings are answered as they were kept', async () => {
  const { tolvane } = openApp()
  const drafter = (agents: Awaited<ReturnType<typeof tolvane.setAgentAuto>>) =>
    agents.find(({ id }) => id === 'drafter')
  expect(drafter(await tolvane.setAgentAutonomy('drafter', 'suggest'))?.autonomy).toBe('suggest')
  expect(drafter(await tolvane.setAgentAuto('drafter', false))?.runsAutomatically).toBe(false)
  expect(drafter(await tolvane.setAgentConfidence('drafter', 0.2))?.confidenceFloor).toBe(0.5)
  expect(drafter(await tolvane.setAgentConfidence('drafter', 1))?.confidenceFloor).toBe(0.95)
})

test('what can’t be set is refused, and changes nothing', async () => {
  const { tolvane } = openApp()
  const before = await tolvane.agents()
  await expect(tolvane.setAgentAutonomy('drafter', 'auto_low_risk')).rejects.toThrow('Auto-send is not available')
  await expect(tolvane.setAgentAutonomy('drafter', 'all' as never)).rejects.toThrow()
  await expect(tolvane.setAgentAutonomy('drafter', null as never)).rejects.toThrow()
  await expect(tolvane.setAgentConfidence('system', 0.8)).rejects.toThrow('Unknown agent: system')
  await expect(tolvane.setAgentConfidence('drafter', '0.8' as never)).rejects.toThrow(
    'Confidence threshold must be a number.',
  )
  expect(await tolvane.agents()).toEqual(before)
})

test('an undo that can’t be done says why', async () => {
  const { tolvane } = openApp()
  await expect(tolvane.undoAction('gone')).rejects.toThrow('No such action: gone')
})
