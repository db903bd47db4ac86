/*
 * Runs the whole Agents view against a fake bridge whose answers are read from `configs` and
 * `rules`. Both are filled anew before each test, and the view is rendered and settled there, so a
 * test starts with the Reviewer selected and its details loaded. Tests press, type and slide as a
 * user would, and swap single answers of the bridge to make a call fail or wait.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ActivityItem } from '#shared/views/activity.ts'
import type { AgentConfig, AgentStats } from '#shared/views/agents.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { Agents } from './Agents.tsx'
import { AGENT_IDS } from './agent-presentation.ts'

let bridge: FakeBridge
let configs: AgentConfig[]
let rules: string[]

const config = (id: string): AgentConfig => ({
  id,
  name: id,
  enabled: true,
  runsAutomatically: true,
  autonomy: 'draft',
  confidenceFloor: 0.7,
  reviewHorizonDays: 30,
})
const figures = (agent: string): AgentStats => ({
  agent,
  model: 'codex',
  agreementRate: null,
  judged: 0,
  processedToday: 1,
  outputToday: 1,
  outstanding: 0,
  actionsToday: 1,
  heldOpen: 0,
  disagreements: [],
})
const action = (agent: string): ActivityItem => ({
  id: `${agent} 1`,
  agent,
  type: 'classify',
  summary: `The ${agent} did this`,
  hasSideEffect: false,
  createdAt: '2026-08-19T10:00:00.000Z',
  reversible: true,
  noteBecomesRule: true,
  payload: {},
})
/**
 * Replaces the list instead of altering it, so a list that the view already holds stays as it was.
 * The new list is also the answer to the call.
 */
const change = (id: string, more: Partial<AgentConfig>) => {
  configs = configs.map((each) => (each.id === id ? { ...each, ...more } : each))
  return configs
}
/**
 * Returns a function, so the error is thrown when the bridge is called and not when the answer is
 * set.
 */
const refuse = (sentence: string) => () => {
  throw new Error(sentence)
}

beforeEach(async () => {
  configs = AGENT_IDS.map(config)
  rules = []
  bridge = new FakeBridge({
    ...quietSystem(),
    // Reads `configs` at each call, so what `change` stored is found by the next load.
    agents: () => ({ agents: configs, availability: { unavailable: {} } }),
    agentStats: figures,
    // One action for each agent leaves a single Undo and a single Wrong button, as `getByRole`
    // throws on two matches.
    activity: (_limit, agent = '') => [action(agent)],
    rules: () => rules.map((text) => ({ id: text, text, fromFeedback: false, createdAt: '2026-08-19T10:00:00.000Z' })),
    // Trims as it stores, so the stored rule can differ from what the text field holds.
    addRule: (text) => void rules.push(text.trim()),
    setAgentAuto: (id, runsAutomatically) => change(id, { runsAutomatically }),
    setAgentConfidence: (id, confidenceFloor) => change(id, { confidenceFloor }),
  })
  // Has to stand before the render, so that calls made on mounting reach the fake.
  vi.stubGlobal('tolvane', bridge.tolvane)
  render(<Agents status={undefined} onRefresh={() => {}} onNavigate={() => {}} />)
  await settle()
})
afterEach(() => {
  // Unmounts while the stubbed bridge is still there.
  cleanup()
  vi.unstubAllGlobals()
})

/**
 * A timer fires after the promises that are already resolved, so their answers have been taken in
 * by then; `act` also applies the state updates.
 */
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve)))
const press = async (name: string | RegExp) => {
  fireEvent.click(screen.getByRole('button', { name }))
  await settle()
}
const open = (tab: string) => fireEvent.click(screen.getByRole('tab', { name: tab }))
const type = (text: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value: text } })
const slideTo = (value: string) => fireEvent.change(screen.getByRole('slider'), { target: { value } })

test('a refusal keeps what was typed, and another agent keeps it too', async () => {
  bridge.answers.undoAction = refuse('This draft is being sent right now, so it can’t be undone.')
  await press('Undo')
  expect(screen.getByRole('alert').textContent).toMatch(/^This draft is being sent/)

  bridge.answers.recordFeedback = refuse('The disk is full.')
  await press('Wrong')
  type('Surcharges can wait.')
  await press('Save rule')
  expect(screen.getByRole('alert').textContent).toMatch(/^The disk is full/)
  expect(screen.getByDisplayValue('Surcharges can wait.')).toBeTruthy()

  open('Learning')
  type('  Ask Ana first. ')
  // Kept to be put back below, when the same text is to be stored after all.
  const answer = bridge.answers.addRule
  bridge.answers.addRule = refuse('There are too many rules.')
  await press('Add shared rule')
  await press(/Tasker/)
  // The spaces are still there: neither the refusal nor the change of agent touched the text.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('  Ask Ana first. ')
  bridge.answers.addRule = answer
  await press('Add shared rule')
  expect(within(screen.getByRole('tabpanel')).getByText('Ask Ana first.')).toBeTruthy()
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('')
})

test('the next rule can be typed while one is being stored', async () => {
  open('Learning')
  // Holds the call open, so the second text is typed before the first rule has its answer.
  const rule = bridge.hold('addRule')
  type('Ask Ana first.')
  await press('Add shared rule')
  type('Then ask Ben.')
  rule[0].answer(undefined)
  await settle()
  // Clearing the field on every success would lose this text.
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Then ask Ben.')
})

test('a threshold is stored when asked for, and dropped with the agent that it was for', async () => {
  open('Settings')
  slideTo('85')
  // `getByText` throws when nothing matches, so these lines check without an `expect`.
  screen.getByText('Change from 70% to 85%.')
  await press(/Sorter/)
  // The 85 was meant for the Reviewer. It neither follows to the Sorter nor waits for the return
  // to the Reviewer.
  screen.getByText('Currently 70%.')
  await press(/Reviewer/)
  screen.getByText('Currently 70%.')

  slideTo('95')
  await press('Save threshold')
  screen.getByText('Currently 95%.')
  expect(bridge.calls('setAgentConfidence')).toEqual([['reviewer', 0.95]])
  // The `^` keeps the agents' cards out, whose text begins with the number of the step.
  await press(/^Manual/)
  expect(screen.getByRole('button', { name: /Reviewer/ }).textContent).toContain('Manual')
})

test('the arrow keys go from tab to tab', () => {
  // From Activity, the third ArrowRight wraps round to Activity and the ArrowLeft after it wraps
  // back to Settings.
  const visited = ['ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowLeft', 'Home', 'End'].map((key) => {
    fireEvent.keyDown(screen.getByRole('tab', { selected: true }), { key })
    expect(document.activeElement).toBe(screen.getByRole('tab', { selected: true }))
    return document.activeElement?.textContent
  })
  expect(visited).toEqual(['Learning', 'Settings', 'Activity', 'Settings', 'Activity', 'Settings'])
})

test('a double click on “Wrong” opens the note, and doesn’t close it again', () => {
  // `detail` is the count of clicks in a row, so this is what a browser sends for a double click.
  for (const detail of [1, 2]) fireEvent.click(screen.getByRole('button', { name: 'Wrong' }), { detail })
  screen.getByRole('textbox', { name: 'What was wrong' })
})
