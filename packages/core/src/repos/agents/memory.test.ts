import { beforeEach, expect, test, vi } from 'vitest'
import { type Db, openStore } from '../../db/store.ts'
import { type MemoryInput, MemoryRepo } from './memory.ts'

let db: Db
let memory: MemoryRepo

beforeEach(() => {
  db = openStore({ file: ':memory:' })
  memory = new MemoryRepo(db)
})

const add = (statement: string, more: Partial<MemoryInput> = {}) =>
  memory.add({ statement, category: 'person', sourceKind: 'thread', confidence: 'high', ...more }).id

const found = (text: string, limit?: number) => memory.search(text, limit).map(({ statement }) => statement)

test.each([
  ['Re: the crane inspections', 'Inspections are done by Olsen', true],
  ['The crane broke', 'Ana owns the crane', false],
  ['The crane at the quay', 'Ana owns the crane on the quay', true],
  ['All inspections', 'Olsen does every inspection', false],
  ['Re: Fwd: please confirm receipt, thanks', 'Please confirm receipt with thanks', false],
  ['', 'Anything', false],
  ['Условия поставки кранов', 'Ольсен отвечает за условия поставки', true],
  ['Η παράδοση στο λιμάνι', 'Η παράδοση γίνεται από την Άννα', true],
  ['Angebot für Fo\u0308rderba\u0308nder', 'Förderbänder kommen aus Kiel', true],
  ['Für Öl', 'Das Öl ist für Ana', false],
  ['"crane" OR statement:quay* NEAR(quay) \' ; --', 'The crane on the quay', true],
  ['\u0000 \ud800 ((( ***', 'Anything', false],
])('for the text %j, "%s" is relevant: %s', (text, statement, relevant) => {
  add(statement)
  expect(found(text)).toEqual(relevant ? [statement] : [])
})

test('what shares the telling words comes before what shares many', () => {
  add('Port crane quay rope')
  add('Turbines come from Hamburg')
  add('Turbines come from Kiel')
  memory.markUsed([add('Turbines come from Bergen')])
  expect(found('port crane quay rope turbines')).toEqual([
    'Turbines come from Bergen',
    'Turbines come from Kiel',
    'Turbines come from Hamburg',
    'Port crane quay rope',
  ])
  expect(found('port crane quay rope turbines', 1)).toEqual(['Turbines come from Bergen'])
})

test('agents are told only what the user has confirmed and not dropped', () => {
  const preference = { category: 'preference' } as const
  const inferred = add('Short invoices, no greetings', { ...preference, sourceKind: 'inference', confirmed: true })
  const dropped = add('Invoices on Fridays', preference)
  memory.drop(dropped)
  add('Invoices in euros', { ...preference, confirmed: false })
  const told = () => [memory.standing(), memory.search('invoices')].map((entries) => entries.map(({ id }) => id))
  expect(told()).toEqual([[], []])
  expect(memory.liveStatements()).toEqual(['Short invoices, no greetings', 'Invoices in euros'])

  memory.confirm(inferred)
  expect(told()).toEqual([[inferred], [inferred]])
  memory.restore(dropped)
  expect(told()[0]).toEqual([dropped, inferred])
})

test('correcting an entry confirms it, and it is found by its new words alone', () => {
  const id = add('Ana buys turbines', { confirmed: false })
  memory.edit(id, 'Ana buys propellers')
  expect(memory.byId(id)).toMatchObject({ statement: 'Ana buys propellers', confirmed: 1 })
  expect(found('turbines')).toEqual([])
  expect(found('propellers')).toEqual(['Ana buys propellers'])
})

test('a dropped entry comes back as it was', () => {
  const id = add('Ana buys turbines', { confirmed: false })
  memory.drop(id)
  expect(memory.list()).toEqual([])
  expect(memory.byId(id)?.dropped_at).not.toBeNull()
  memory.restore(id)
  expect(memory.list()).toMatchObject([{ id, confirmed: 0, dropped_at: null }])
})

test('the preferences used most stand in every prompt', () => {
  const preference = { category: 'preference' } as const
  const ids = Array.from({ length: 8 }, (_, index) => add(`Preference ${index}`, preference))
  add('A person')
  add('Perhaps', { ...preference, confidence: 'medium' })
  memory.markUsed([ids[0], ids[0], ids[1], 'gone'])
  expect(memory.byId(ids[0])).toMatchObject({ use_count: 2, last_used_at: memory.byId(ids[1])?.last_used_at })
  expect(memory.standing().map(({ id }) => id)).toEqual([ids[0], ids[1], ids[7], ids[6], ids[5], ids[4]])
})

test('what the user has told Vesk stands before every habit, the latest first', () => {
  vi.useFakeTimers({ now: 0 })
  const preference = { category: 'preference' } as const
  const habits = Array.from({ length: 6 }, (_, index) => add(`Habit ${index}`, preference))
  memory.markUsed(habits)
  const told = ['Sign as Eva', 'Sign as E. Brandt'].map((statement) => {
    vi.advanceTimersByTime(1)
    return add(statement, { ...preference, sourceKind: 'decision' })
  })
  memory.markUsed([told[0]])
  vi.useRealTimers()
  expect(
    memory
      .standing()
      .slice(0, 2)
      .map(({ id }) => id),
  ).toEqual(told.toReversed())
})

test('the list shows first what waits for the user, then the latest change', () => {
  expect(memory.counts()).toEqual({
    total: 0,
    unconfirmed: 0,
    byCategory: { preference: 0, person: 0, vendor: 0, precedent: 0 },
  })
  vi.useFakeTimers({ now: 0 })
  const confirmed = add('Old')
  const later = add('Newer')
  const waiting = add('Unsure', { sourceKind: 'inference', category: 'vendor' })
  vi.setSystemTime(1)
  memory.edit(confirmed, 'Old, but just corrected')
  vi.useRealTimers()

  const listed = (filter = {}) => memory.list(filter).map(({ id }) => id)
  expect(listed()).toEqual([waiting, confirmed, later])
  expect(listed({ category: 'person' })).toEqual([confirmed, later])
  expect(listed({ unconfirmedOnly: true })).toEqual([waiting])
  expect(listed({ limit: 0 })).toEqual([waiting])
  expect(memory.counts()).toEqual({
    total: 3,
    unconfirmed: 1,
    byCategory: { preference: 0, person: 2, vendor: 1, precedent: 0 },
  })
})

test('a new rule goes behind every rule ever written', () => {
  memory.addRule('First')
  memory.addRule('Second')
  memory.deactivateRule(memory.addRule('Third').id)
  expect(memory.addRule('Fourth')).toMatchObject({ text: 'Fourth', position: 3, active: 1 })
  expect(memory.activeRules().map(({ text }) => text)).toEqual(['First', 'Second', 'Fourth'])
})

test('a rule that no agent would be given is refused', () => {
  const rules = Array.from({ length: 40 }, (_, index) => memory.addRule(`Rule ${index}`))
  const refusal = 'The agents follow up to 40 rules. Remove one before you add another.'
  expect(() => memory.addRule('One more')).toThrow(refusal)
  expect(memory.activeRules()).toEqual(rules)
  memory.deactivateRule(rules[5].id)
  memory.addRule('One more')
  expect(memory.activeRules().at(-1)?.text).toBe('One more')
})
