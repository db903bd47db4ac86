/*
 * Answers the windows' calls about the profile, notifications, view preferences, remote channels
 * and the sidebar. Arguments come from a page and their types are not relied on: each is narrowed
 * to a text, an id, a choice or a set of fields before a repository or the remote channel sees it.
 * Sidebar changes all come through one call, whose kind picks an entry from a table, and the
 * answer is the whole layout as it then stands.
 */
import type { SidebarRepo, SidebarSectionPatch } from '@tolvane/core/repos/settings/sidebar.ts'
import type { SidebarSortMode } from '@tolvane/core/repos/settings/sidebar-layout.ts'
import type { SettingsCalls } from '#shared/bridge.ts'
import type { SidebarMutation } from '#shared/views/sidebar.ts'
import type { Services } from '../boot.ts'
import { asChoice, asFields, asId, asText, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

export function settingsHandlers({ remoteChannel, settings, sidebar, tray }: Services): Handlers<SettingsCalls> {
  return {
    // Each field of a patch is checked when it is read.
    profile: () => settings.profile(),
    setProfile: (patch) => settings.setProfile(asFields(patch)),
    notifications: () => settings.notifications(),
    setNotifications: (patch) => {
      // The patch is stored before the tray is refreshed, and the badge is right by the time the
      // window has its answer.
      const changed = settings.setNotifications(asFields(patch))
      tray.refresh() // whether it shows a number is one of them
      return changed
    },
    viewPrefs: () => settings.viewPrefs(),
    setViewPrefs: (patch) => settings.setViewPrefs(asFields(patch)),

    notificationRules: () => settings.notificationRules(),
    // Anything but a text becomes an empty one, so the store refuses it with the same sentence as
    // a rule left blank.
    addNotificationRule: (text) => settings.addNotificationRule(asText(text) ?? ''),
    updateNotificationRule: (id, text) => settings.updateNotificationRule(asId(id), asText(text) ?? ''),
    removeNotificationRule: (id) => settings.removeNotificationRule(asId(id)),

    remoteNotificationStatus: () => remoteChannel.status(),
    beginTelegramPairing: (token) => remoteChannel.beginTelegramPairing(asText(token) ?? ''),
    completeTelegramPairing: () => remoteChannel.completeTelegramPairing(),
    // Being async turns the throw of refuse into a rejected promise, like other failures of the
    // connection.
    connectRemoteWebhook: async (kind, webhookUrl, destinationLabel) => {
      const service = asChoice(kind, ['discord', 'slack']) ?? refuse('Choose Discord or Slack.')
      return remoteChannel.connectWebhook(service, asText(webhookUrl) ?? '', asText(destinationLabel))
    },
    testRemoteNotification: () => remoteChannel.test(),
    // Only a real true pauses. A missing argument, 1 or 'true' is passed on as false.
    pauseRemoteNotification: (paused) => remoteChannel.pause(paused === true),
    disconnectRemoteNotification: () => remoteChannel.disconnect(),

    sidebarLayout: () => sidebar.layout(),
    sidebarMutate: (mutation) => {
      const fields = asFields(mutation)
      const kind = asChoice(fields.kind, MUTATION_KINDS)
      // An unknown kind is skipped without an error, and the window still gets the current layout.
      if (kind) MUTATIONS[kind](sidebar, fields)
      return sidebar.layout()
    },
  }
}

type Fields = ReturnType<typeof asFields>

/** What names nothing in the layout changes nothing. */
const MUTATIONS: Record<SidebarMutation['kind'], (sidebar: SidebarRepo, fields: Fields) => void> = {
  // Number turns '3' into 3 and a missing index into NaN. Bounds are left to the sidebar, which
  // puts index 99 at the end of the section.
  moveItem: (sidebar, fields) =>
    sidebar.moveItem(asId(fields.itemId), asId(fields.toSectionId), Number(fields.toIndex)),
  moveSection: (sidebar, fields) => sidebar.moveSection(asId(fields.fromId), asId(fields.toId)),
  patchSection: (sidebar, fields) => sidebar.patchSection(asId(fields.id), asSectionPatch(fields.patch)),
  toggleHidden: (sidebar, fields) => sidebar.toggleHidden(asId(fields.itemId)),
  restoreHidden: (sidebar, fields) => sidebar.restoreHidden(asId(fields.sectionId)),
  // Without a label, undefined goes on and the sidebar picks its own wording. A rename passes an
  // empty text instead.
  addItem: (sidebar, fields) => sidebar.addItem(asId(fields.sectionId), asText(fields.label)),
  renameItem: (sidebar, fields) => sidebar.renameItem(asId(fields.itemId), asText(fields.label) ?? ''),
  removeItem: (sidebar, fields) => sidebar.removeItem(asId(fields.itemId)),
  addSection: (sidebar, fields) => sidebar.addSection(asText(fields.title)),
  removeSection: (sidebar, fields) => sidebar.removeSection(asId(fields.id)),
  reset: (sidebar) => sidebar.reset(),
}

/**
 * Taken from the table itself, so a kind added there is accepted at once. An inherited name such
 * as 'toString' is not among the keys, and so can't be called as a mutation.
 */
const MUTATION_KINDS = Object.keys(MUTATIONS) as SidebarMutation['kind'][] // a plain object has no other keys

/**
 * Checks each field on its own: { title: 'Desk', collapsed: 'yes' } keeps the title and gives
 * undefined for collapsed.
 */
function asSectionPatch(value: unknown): SidebarSectionPatch {
  const { title, collapsed, sortMode } = asFields(value)
  return {
    title: asText(title),
    collapsed: typeof collapsed === 'boolean' ? collapsed : undefined,
    sortMode: asText(sortMode) as SidebarSortMode | undefined, // the store refuses any other text
  }
}
