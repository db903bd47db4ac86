/*
 * Checks setupProgress, which derives the state of Setup from a set of facts. Both tables start
 * from facts under which every step is done and lay the few that differ over them. The first
 * compares the five steps and the completion as one short string, the second the takesIds flag.
 */
import { expect, test } from 'vitest'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { BackfillState } from '#shared/views/memory.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import { PERSONAL } from '../../testing/personal-profile.ts'
import { CONNECTED } from '../../testing/quiet-system.ts'
import { type SetupFacts, type SetupProgress, setupProgress } from './setup-progress.ts'
import { codexRoutes, NOT_CONNECTED } from './testing/new-user.ts'

/**
 * There is mail to read, so rows that change the phase alone don't count as settled for want of
 * mail.
 */
const READ: BackfillState = { phase: 'done', availableMessages: 40, canBatch: false }

const DONE: SetupFacts = {
  profile: PERSONAL,
  connection: CONNECTED,
  provider: 'microsoft',
  routes: codexRoutes(true),
  history: READ,
  historyDeferred: false,
  autonomyReviewed: true,
}

/**
 * The keys are spelled out as undefined because a spread skips what is missing: without them the
 * values of DONE would remain.
 */
const NOTHING_READ: Partial<SetupFacts> = {
  profile: undefined,
  connection: undefined,
  routes: undefined,
  history: undefined,
  autonomyReviewed: false,
}

const [codex] = codexRoutes(true) as [ProviderRoute]
/**
 * Differs from codex in its target alone, so it counts as a second target that has to be
 * available.
 */
const jev: ProviderRoute = { ...codex, target: 'jev-hybrid' }
/**
 * The account stays, so the mailbox is still present: its own step becomes current while the later
 * ones remain done.
 */
const expired: ConnectionStatus = { ...CONNECTED, sync: { ...CONNECTED.sync, requiresReconnect: true } }

/** How the five steps stand, by their first letters: done, current, pending, blocked. */
const standing = ({ steps, setupComplete }: SetupProgress) =>
  `${[steps.profile, steps.mailbox, steps.route, steps.history, steps.autonomy].map(([letter]) => letter).join('')}${setupComplete ? ' complete' : ''}`

// The row about a target's last stage lists codex as unavailable, then jev, then codex as
// available. The map by target keeps the later value, so both targets are ready. In the row that
// failed for want of mail, the failed phase is checked before the count of 0, so the step is
// blocked rather than done.
test.each<[string, Partial<SetupFacts>, string]>([
  ['everything is there', {}, 'ddddd complete'],
  ['nothing has been read', NOTHING_READ, 'cpppp'],
  ['a new user', { ...NOTHING_READ, connection: NOT_CONNECTED, routes: codexRoutes(false) }, 'cpppp'],
  ['the profile is half personal', { profile: { ...PERSONAL, role: 'executive' } }, 'cdddd'],
  ['the profile is there, the mailbox not', { connection: NOT_CONNECTED }, 'dcdpp'],
  ['no sign-in could be kept', { connection: { ...NOT_CONNECTED, canSignIn: false } }, 'dbdpp'],
  ['the sign-in has expired', { connection: expired }, 'dcddd'],
  ['the models are not read yet', { routes: undefined }, 'ddcpp'],
  ['one of two targets is missing', { routes: [codex, { ...jev, available: false }] }, 'ddcpp'],
  ['a target’s last stage decides', { routes: [{ ...codex, available: false }, jev, codex] }, 'ddddd complete'],
  ['the history is not read yet', { history: undefined }, 'dddcp'],
  ['there is history to learn from', { history: { ...READ, phase: 'idle' } }, 'dddcp'],
  ['no sent mail has arrived', { history: { ...READ, phase: 'idle', availableMessages: 0 } }, 'ddddd complete'],
  ['the history is being read', { history: { ...READ, phase: 'processing' } }, 'dddcp'],
  ['the reading waits for usage', { history: { ...READ, phase: 'paused' } }, 'dddcp'],
  ['the reading failed', { history: { ...READ, phase: 'failed' } }, 'dddbp'],
  ['it failed for want of mail', { history: { ...READ, phase: 'failed', availableMessages: 0 } }, 'dddbp'],
  ['the failed reading is skipped', { history: { ...READ, phase: 'failed' }, historyDeferred: true }, 'ddddd complete'],
  ['the limits are to be confirmed', { autonomyReviewed: false }, 'ddddc'],
])('%s', (_, facts, expected) => {
  expect(standing(setupProgress({ ...DONE, ...facts }))).toBe(expected)
})

// DONE chooses microsoft, so missingConfig decides unless a row sets the provider to google. An
// unread connection has no list of missing keys, which counts as nothing missing.
test.each<[string, Partial<SetupFacts>, boolean]>([
  ['the chosen provider knows us', { connection: { ...NOT_CONNECTED, missingConfig: [] } }, false],
  ['only the other one does', { connection: { ...NOT_CONNECTED, missingGoogleConfig: [] } }, true],
  ['Gmail is chosen and doesn’t', { connection: { ...NOT_CONNECTED, missingConfig: [] }, provider: 'google' }, true],
  ['no sign-in could be kept anyway', { connection: { ...NOT_CONNECTED, canSignIn: false } }, false],
  ['nothing is known yet', { connection: undefined }, false],
])('ids are asked for only where they help: %s', (_, facts, expected) => {
  expect(setupProgress({ ...DONE, ...facts }).takesIds).toBe(expected)
})
