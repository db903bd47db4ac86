import type { NotificationSettings as StoredNotificationSettings } from '@tolvane/core/repos/settings/notification-settings.ts'
import type { SidebarSection as StoredSidebarSection } from '@tolvane/core/repos/settings/sidebar-layout.ts'
import type { ViewPrefs as StoredViewPrefs } from '@tolvane/core/repos/settings/view-prefs.ts'
import type { NotificationSettings } from '#shared/views/notifications.ts'
import type { ViewPrefs } from '#shared/views/preferences.ts'
import type { SidebarSection } from '#shared/views/sidebar.ts'

/**
 * Records that cross the bridge as the store keeps them. The screens can't import the store, so they have copies, and
 * this doesn't compile when a copy and its original differ in any field.
 */
export type SharedRecords = [
  MustBeTrue<Same<StoredNotificationSettings, NotificationSettings>>,
  MustBeTrue<Same<StoredSidebarSection, SidebarSection>>,
  MustBeTrue<Same<StoredViewPrefs, ViewPrefs>>,
]

type MustBeTrue<Check extends true> = Check

/**
 * Stricter than assignable in both directions, which an optional field on one side alone would pass. The two functions
 * must stand here as they are: compared as one named type, they are taken for the same too easily.
 */
type Same<Stored, Copy> =
  (<Value>() => Value extends Stored ? true : false) extends <Value>() => Value extends Copy ? true : false
    ? true
    : false
