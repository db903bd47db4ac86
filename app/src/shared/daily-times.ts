interface TimeOfDay {
  readonly hour: number
  readonly minute: number
}

/** When the morning brief is written and the evening digest comes, by this machine's clock. */
export const BRIEF_TIME: TimeOfDay = { hour: 6, minute: 15 }
export const DIGEST_TIME: TimeOfDay = { hour: 17, minute: 0 }

/** As in "06:15". */
export function clockText({ hour, minute }: TimeOfDay): string {
  return [hour, minute].map((part) => String(part).padStart(2, '0')).join(':')
}
