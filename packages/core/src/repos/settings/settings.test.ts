/*
 * Runs `SettingsRepo` against a SQLite store in memory, opened afresh before each test so that no
 * setting carries over. One group of tests writes raw strings with `setRaw`, past the typed
 * setters, and then reads through the typed getters, which shows how damaged records are repaired
 * on reading. The other group goes through the setters and compares what they return, in places
 * also with a later read. Rules and signatures have tests of their own for length limits, order
 * and trimming.
 */
import { beforeEach, expect, test } from 'vitest'
import { openStore } from '../../db/store.ts'
import { DEFAULT_NOTIFICATIONS } from './notification-settings.ts'
import { DEFAULT_PROFILE } from './profile.ts'
import { SettingsRepo } from './settings.ts'
import { SIGNATURE_MAX_CHARS } from './signature.ts'
import { DEFAULT_VIEW_PREFS } from './view-prefs.ts'

let settings: SettingsRepo

beforeEach(() => {
  settings = new SettingsRepo(openStore({ file: ':memory:' }))
})

// The first four are valid JSON but no record, the next two don't parse at all. In the last one
// JSON.parse makes `__proto__` an ordinary own field, so the role inside it must not pass for a
// role of the record.
test.each(['null', '[]', '7', '"text"', '', '{"role": "CEO"', '{"__proto__": {"role": "CEO"}}'])(
  'a stored record that is none reads as the defaults: %s',
  (stored) => {
    for (const key of ['profile', 'view-prefs', 'notifications']) settings.setRaw(key, stored)
    expect(settings.profile()).toEqual(DEFAULT_PROFILE)
    expect(settings.viewPrefs()).toEqual(DEFAULT_VIEW_PREFS)
    expect(settings.notifications()).toEqual(DEFAULT_NOTIFICATIONS)
  },
)

test('a damaged field of the profile gives its default and leaves the others', () => {
  // Each field shows another outcome: a role of nothing but spaces counts as unusable, the company
  // is trimmed, a number for the descriptor gives the default, and a sound jurisdiction stays.
  settings.setRaw(
    'profile',
    JSON.stringify({ role: '   ', company: ' Norvik AS ', descriptor: 7, jurisdiction: 'Norway' }),
  )
  expect(settings.profile()).toEqual({
    role: 'executive',
    company: 'Norvik AS',
    descriptor: 'a business',
    jurisdiction: 'Norway',
  })
})

// Left is what is stored, right only what differs from the defaults afterwards. An empty list of
// kinds is a choice and stays empty, whereas 'task' is no list and gives the default. Within a
// list or a map single bad entries drop out: the second 'snooze', a route with no name behind its
// prefix, an unknown section such as `other`.
test.each([
  [{ mailTab: 'mine' }, {}],
  [{ mailTab: 'tracked' }, { mailTab: 'tracked' }],
  [{ mailRoute: 7, mailRailHidden: 'true' }, {}],
  [
    { mailRoute: 'branch:Oslo', mailRailHidden: true },
    { mailRoute: 'branch:Oslo', mailRailHidden: true },
  ],
  [{ calendarKinds: ['snooze', 'task', 'snooze', 'holiday', 7] }, { calendarKinds: ['snooze', 'task'] }],
  [{ calendarKinds: [] }, { calendarKinds: [] }],
  [{ calendarKinds: 'task' }, {}],
  [{ triageCollapsed: ['handled', 'open'], collapsedRouteSections: {} }, { triageCollapsed: ['handled'] }],
  [
    { hiddenRouteItems: ['route:branch:Oslo', 'route:branch:', 'route:vendor:\n', 'branch:Oslo', null] },
    { hiddenRouteItems: ['route:branch:Oslo'] },
  ],
  [{ routeSortModes: ['alpha'], routeItemOrder: 'alpha' }, {}],
  [
    { routeSortModes: { branches: 'alpha', vendors: 'size', other: 'alpha' } },
    { routeSortModes: { branches: 'alpha' } },
  ],
  [
    { routeItemOrder: { vendors: ['route:vendor:Acme', 'Acme'], branches: [7], other: [] } },
    { routeItemOrder: { vendors: ['route:vendor:Acme'], branches: [] } },
  ],
])('view preferences %j', (stored, expected) => {
  // Every case also carries a sound `boardRoute`, which must survive whatever is wrong with its
  // neighbours.
  settings.setRaw('view-prefs', JSON.stringify({ ...stored, boardRoute: 'vendor:Acme' }))
  expect(settings.viewPrefs()).toEqual({ ...DEFAULT_VIEW_PREFS, ...expected, boardRoute: 'vendor:Acme' })
})

// Numbers are cut to whole ones and brought into bounds: 30 becomes 23, 89.9 becomes 89. NaN turns
// into null in JSON.stringify and so gives the default. An undefined `eveningDigest` overwrites
// the stored value in the spread, then drops out of the JSON, and the default takes its place.
test.each([
  [
    { quietFrom: 30, quietTo: -1 },
    { quietFrom: 23, quietTo: 0 },
  ],
  [{ urgentScore: 150 }, { urgentScore: 100 }],
  [{ urgentScore: -5 }, { urgentScore: 0 }],
  [{ urgentScore: 89.9 }, { urgentScore: 89 }],
  [{ urgentScore: '50' }, {}],
  [{ urgentScore: Number.NaN }, {}],
  [{ eveningDigest: 0, remotePrivacy: 'none' }, {}],
  [{ eveningDigest: undefined }, { eveningDigest: true }],
  [{ remotePrivacy: 'generic' }, { remotePrivacy: 'generic' }],
])('a window sets notifications to %j', (change: Record<string, unknown>, expected) => {
  // Stored first, so that each change is merged into an existing record and `trayBadge` has to
  // come through it.
  settings.setNotifications({ trayBadge: false, eveningDigest: true })
  const kept = { ...DEFAULT_NOTIFICATIONS, trayBadge: false, ...expected }
  expect(settings.setNotifications(change)).toEqual(kept)
  // Reads the store again: what the setter returned must be what was really kept.
  expect(settings.notifications()).toEqual(kept)
})

test('a change keeps the other fields', () => {
  settings.setProfile({ role: 'CEO' })
  expect(settings.setProfile({ company: 'Norvik AS' })).toEqual({
    ...DEFAULT_PROFILE,
    role: 'CEO',
    company: 'Norvik AS',
  })
  settings.setViewPrefs({ mailTab: 'tracked' })
  expect(settings.setViewPrefs({ routeTab: 'vendors' })).toMatchObject({ mailTab: 'tracked', routeTab: 'vendors' })
})

test('notification rules are written, changed in their place and removed', () => {
  settings.addNotificationRule('  Anything from the bank ')
  // Adding returns the whole list in the order of writing, so the bank rule comes first.
  const [bank, port] = settings.addNotificationRule('Delays in port')
  expect(bank.text).toBe('Anything from the bank')

  // Only the text changes: id, creation time and place in the list stay.
  expect(settings.updateNotificationRule(bank.id, ' The bank ')).toEqual([{ ...bank, text: 'The bank' }, port])
  expect(settings.removeNotificationRule(bank.id)).toEqual([port])
  // Changing a rule that is gone throws; it is not written anew.
  expect(() => settings.updateNotificationRule(bank.id, 'Again')).toThrow('That notification rule no longer exists.')
})

test('a notification rule has a length, and there is an end to them', () => {
  const tooLong = 'Notification rules are limited to 500 characters.'
  // The limit counts the trimmed text: these 502 characters hold 500 that matter.
  const [rule] = settings.addNotificationRule(` ${'x'.repeat(500)} `)
  expect(() => settings.addNotificationRule('x'.repeat(501))).toThrow(tooLong)
  expect(() => settings.updateNotificationRule(rule.id, 'x'.repeat(501))).toThrow(tooLong)
  expect(() => settings.addNotificationRule(' ')).toThrow('Write a notification rule first.')
  expect(() => settings.updateNotificationRule(rule.id, ' ')).toThrow('A notification rule cannot be empty.')

  // One rule is there already, so 19 more make 20. Had one of the refused calls above stored
  // something, this loop would hit the limit early.
  for (let count = 1; count < 20; count++) settings.addNotificationRule(`Rule ${count}`)
  expect(() => settings.addNotificationRule('One more')).toThrow('You can save up to 20 notification rules.')
  expect(settings.notificationRules()).toHaveLength(20)
})

test('of damaged notification rules the sound ones are kept', () => {
  // Makes a sound rule by default, so that most damaged ones below are wrong in a single value.
  const rule = (id: unknown, text: unknown = 'Text', createdAt: unknown = '') => ({ id, text, createdAt })
  const sound = Array.from({ length: 25 }, (_, index) => rule(`r${index}`))
  const damaged = [
    null,
    'Text',
    [],
    rule(''),
    rule(7),
    rule('a', ' '),
    rule('b', 'x'.repeat(501)),
    rule('c', 'Text', 7),
  ]
  // The damaged entries stand in front on purpose: the limit of 20 must count sound rules only.
  // Cutting the list before filtering would leave 12.
  settings.setRaw('notification-rules', JSON.stringify([...damaged, ...sound]))
  expect(settings.notificationRules()).toEqual(sound.slice(0, 20))
  // Removing writes back the list as it was read, already cut to 20, so r20 does not move up and
  // 19 rules remain.
  expect(settings.removeNotificationRule('r0')).toEqual(sound.slice(1, 20))

  settings.setRaw('notification-rules', '{"id": "r1"}')
  expect(settings.notificationRules()).toEqual([])
})

// Line ends become \n, and blank lines at either end go, but the indent of the first line stays.
// The emoji takes two UTF-16 units: behind MAX - 1 characters only half of it would fit, so it is
// dropped whole. In the last case the cut falls right behind the two line breaks, which must then
// be trimmed as well.
test.each([
  ['\r\n \r\n  Ana Moe  \r\n\r\nNorvik AS\t\r\r\n ', '  Ana Moe\n\nNorvik AS'],
  [' \n\t\n', ''],
  [`${'x'.repeat(SIGNATURE_MAX_CHARS - 1)}😀`, 'x'.repeat(SIGNATURE_MAX_CHARS - 1)],
  [`${'x'.repeat(SIGNATURE_MAX_CHARS - 2)}😀`, `${'x'.repeat(SIGNATURE_MAX_CHARS - 2)}😀`],
  [`${'x'.repeat(SIGNATURE_MAX_CHARS - 2)}\n\nyes`, 'x'.repeat(SIGNATURE_MAX_CHARS - 2)],
])('the signature %j', (text, kept) => {
  expect(settings.setSignature('a', text)).toBe(kept)
  expect(settings.signature('a')).toBe(kept)
  // Each mailbox has a key of its own, so the text for one never shows up in another.
  expect(settings.signature('b')).toBe('')
})

test('a signature needs a mailbox', () => {
  expect(() => settings.setSignature(' ', 'Ana')).toThrow('A signature needs a mailbox.')
})
