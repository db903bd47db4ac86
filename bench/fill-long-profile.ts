import { fillProfile } from './full-profile.ts'
import { longMail } from './much-mail.ts'

/** For a process of its own: what is left of this work in memory would be measured with the rest. */
const [profile = '', messages] = process.argv.slice(2)
fillProfile(profile, Number(messages), longMail)
