import { type FieldReaders, flag, oneOf, readFields, wholeNumber } from './setting-fields.ts'

/** When the user wants to be called. The screens have a copy of this type, which is checked against it. */
export interface NotificationSettings {
  /** Off: reviewed mail raises no notification on the desktop, not even safety mail. */
  readonly toastUrgent: boolean
  /** 0 to 100: from here on a thread is urgent. */
  readonly urgentScore: number
  readonly eveningDigest: boolean
  readonly trayBadge: boolean
  readonly quietHours: boolean
  /** The first quiet hour of the local clock, 0 to 23. */
  readonly quietFrom: number
  /** The first hour after the quiet ones. */
  readonly quietTo: number
  readonly safetyOverridesQuiet: boolean
  readonly remoteAlerts: boolean
  readonly remoteDigest: boolean
  /** How much of a thread an alert may carry out of this machine. */
  readonly remotePrivacy: 'generic' | 'sender_subject' | 'full_context'
}

export const NOTIFICATION_FIELDS: FieldReaders<NotificationSettings> = {
  toastUrgent: flag(true),
  urgentScore: wholeNumber(90, 0, 100),
  eveningDigest: flag(true),
  trayBadge: flag(true),
  quietHours: flag(false),
  quietFrom: wholeNumber(20, 0, 23),
  quietTo: wholeNumber(6, 0, 23),
  safetyOverridesQuiet: flag(true),
  remoteAlerts: flag(false),
  remoteDigest: flag(false),
  remotePrivacy: oneOf(['generic', 'sender_subject', 'full_context'], 'sender_subject'),
}

export const DEFAULT_NOTIFICATIONS = readFields(NOTIFICATION_FIELDS, {})

export function inQuietHours({ quietHours, quietFrom, quietTo }: NotificationSettings, at: Date): boolean {
  if (!quietHours) return false
  const hour = at.getHours()
  if (quietFrom < quietTo) return hour >= quietFrom && hour < quietTo
  return hour >= quietFrom || hour < quietTo // over midnight; the same hour twice is the whole day
}

/** Through quiet hours only safety mail passes. */
export function mayDeliver(settings: NotificationSettings, isSafety: boolean, at: Date): boolean {
  return !inQuietHours(settings, at) || (isSafety && settings.safetyOverridesQuiet)
}

/** What a notification depends on. */
export interface ReviewedItem {
  readonly urgencyScore: number | null
  readonly safety: boolean
  readonly held: boolean
}

export function shouldToast(settings: NotificationSettings, item: ReviewedItem, at: Date): boolean {
  const { urgencyScore, safety, held } = item
  const urgent = urgencyScore !== null && urgencyScore >= settings.urgentScore
  return settings.toastUrgent && (urgent || safety || held) && mayDeliver(settings, safety, at)
}
