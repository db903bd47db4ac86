import type { Db } from '../../db/store.ts'
import { parseStored } from '../../stored-json.ts'
import {
  type NotificationRuleItem,
  parseNotificationRules,
  withChangedRule,
  withNewRule,
} from './notification-rules.ts'
import { NOTIFICATION_FIELDS, type NotificationSettings } from './notification-settings.ts'
import { PROFILE_FIELDS, type Profile } from './profile.ts'
import { type FieldReaders, readFields } from './setting-fields.ts'
import { cleanSignature } from './signature.ts'
import { VIEW_PREFS_FIELDS, type ViewPrefs } from './view-prefs.ts'

const PROFILE_KEY = 'profile'
const VIEW_PREFS_KEY = 'view-prefs'
const NOTIFICATIONS_KEY = 'notifications'
const NOTIFICATION_RULES_KEY = 'notification-rules'

/**
 * What the user has set up, apart from what has a table of its own. A change may come from a window unchecked: each
 * setter returns the settings as they read back, where a value that can't be used has given way to its default.
 */
export class SettingsRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** For those who keep a setting of their own here, in whatever form they like. */
  raw(key: string): string | null {
    return this.#db.prepare<[string], string>('SELECT value FROM setting WHERE key = ?').pluck().get(key) ?? null
  }

  setRaw(key: string, value: string): void {
    const write = this.#db.prepare(`
      INSERT INTO setting (key, value, updated_at) VALUES (?, ?, ?)
      ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at
    `)
    write.run(key, value, new Date().toISOString())
  }

  profile(): Profile {
    return this.#read(PROFILE_KEY, PROFILE_FIELDS)
  }

  setProfile(change: Partial<Profile>): Profile {
    return this.#change(PROFILE_KEY, PROFILE_FIELDS, change)
  }

  viewPrefs(): ViewPrefs {
    return this.#read(VIEW_PREFS_KEY, VIEW_PREFS_FIELDS)
  }

  setViewPrefs(change: Partial<ViewPrefs>): ViewPrefs {
    return this.#change(VIEW_PREFS_KEY, VIEW_PREFS_FIELDS, change)
  }

  notifications(): NotificationSettings {
    return this.#read(NOTIFICATIONS_KEY, NOTIFICATION_FIELDS)
  }

  setNotifications(change: Partial<NotificationSettings>): NotificationSettings {
    return this.#change(NOTIFICATIONS_KEY, NOTIFICATION_FIELDS, change)
  }

  notificationRules(): NotificationRuleItem[] {
    return parseNotificationRules(this.raw(NOTIFICATION_RULES_KEY) ?? '')
  }

  addNotificationRule(text: string): NotificationRuleItem[] {
    return this.#storeRules(withNewRule(this.notificationRules(), text))
  }

  updateNotificationRule(id: string, text: string): NotificationRuleItem[] {
    return this.#storeRules(withChangedRule(this.notificationRules(), id, text))
  }

  removeNotificationRule(id: string): NotificationRuleItem[] {
    return this.#storeRules(this.notificationRules().filter((rule) => rule.id !== id))
  }

  /** Of one mailbox. Empty: it has none. */
  signature(accountId: string): string {
    return this.raw(signatureKey(accountId)) ?? ''
  }

  /** Returns what was kept of the text. */
  setSignature(accountId: string, text: string): string {
    if (accountId.trim() === '') throw new Error('A signature needs a mailbox.')
    const signature = cleanSignature(text)
    this.setRaw(signatureKey(accountId), signature)
    return signature
  }

  #read<Settings>(key: string, fields: FieldReaders<Settings>): Settings {
    return readFields(fields, parseStored(this.raw(key) ?? ''))
  }

  #change<Settings>(key: string, fields: FieldReaders<Settings>, change: Partial<Settings>): Settings {
    this.setRaw(key, JSON.stringify({ ...this.#read(key, fields), ...change }))
    return this.#read(key, fields)
  }

  #storeRules(rules: readonly NotificationRuleItem[]): NotificationRuleItem[] {
    this.setRaw(NOTIFICATION_RULES_KEY, JSON.stringify(rules))
    return this.notificationRules()
  }
}

function signatureKey(accountId: string): string {
  return `compose.signature.${accountId}`
}
