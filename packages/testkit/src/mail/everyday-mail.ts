import { delivery, invitation, newsletter, oneTimeCode, receipt } from './everyday/companies.ts'
import { alarm, bounce, hugeReport, wideTable } from './everyday/machines.ts'
import {
  answersBetween,
  businessLetter,
  forwarded,
  japanese,
  minutes,
  noSubject,
  photos,
  quotedThread,
  rightToLeft,
  scan,
  withLinks,
} from './everyday/people.ts'
import { phishing, unbroken } from './everyday/strangers.ts'
import type { FakeMail } from './fake-mail.ts'

/**
 * The kinds of mail that people get, in the raw form in which they come: `for (const mail of everydayMail) mailbox.add(mail)`.
 * What must never show in them reads "Invisible".
 */
export const everydayMail: readonly FakeMail[] = [
  newsletter,
  receipt,
  delivery,
  oneTimeCode,
  invitation,
  ...quotedThread,
  noSubject,
  withLinks,
  rightToLeft,
  businessLetter,
  photos,
  answersBetween,
  forwarded,
  minutes,
  japanese,
  scan,
  bounce,
  alarm,
  wideTable,
  hugeReport,
  phishing,
  unbroken,
]
