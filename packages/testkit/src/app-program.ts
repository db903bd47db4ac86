import { closeWhatsNew } from '@tolvane/app/main/checking/modes.ts'
import { openOutside } from '@tolvane/app/main/outside.ts'
import { startApp } from '@tolvane/app/main/start.ts'
import { systemClock } from '@tolvane/core/clock.ts'
import { FakeSecrets } from './fake-desktop.ts'
import { HurriedClock } from './hurried-clock.ts'
import { fetchThrough } from './loopback-service.ts'
import { watchTurns } from './thread-time.ts'

export interface AppSetup {
  /** The folder with the built application. */
  readonly built: string
  /** Where the mailbox service listens. */
  readonly port: number
  /** Of the keyring, which outlives the process. */
  readonly key: string
  /** How many times faster the application's clock runs. */
  readonly speed: number
  /** What the user chooses whenever a file is asked for. Null: nothing. */
  readonly file: string | null
}

/** What the test asks of the application's first window. */
export interface PageQuestion {
  readonly id: number
  readonly expression: string
}

export type FromApp =
  | { readonly kind: 'browse'; readonly url: string }
  | {
      readonly kind: 'answer'
      readonly id: number
      /** The longest time so far in which nobody else had a turn in the background process. */
      readonly longestTurnMs: number
      readonly value?: unknown
      readonly error?: string
    }

/** The application in a process of its own. See `AppProcess`, which starts it. */
const { built, port, key, speed, file }: AppSetup = JSON.parse(process.env.TOLVANE_TEST_SETUP ?? '{}')
const outside = openOutside(built)
const desktop = {
  ...outside.desktop,
  lifecycle: Object.assign(outside.desktop.lifecycle, { relaunch() {} }), // the test launches it again
  dialogs: { openFiles: async () => (file ? [file] : []), saveFile: async () => file },
  secrets: new FakeSecrets(Buffer.from(key, 'hex')),
  openLink: async (url: string) => tell({ kind: 'browse', url }),
}

const started = startApp({
  desktop,
  fetch: fetchThrough(port),
  clock: { ...systemClock, after: (delayMs, action) => systemClock.after(delayMs / speed, action) },
  requestClock: new HurriedClock(),
}).then(async () => {
  const longestTurnMs = watchTurns()
  const [window] = desktop.windows.all()
  await window?.loaded
  if (window) await closeWhatsNew(window) // it would lie over everything that a test asks for
  return longestTurnMs
})

process.on('message', async ({ id, expression }: PageQuestion) => {
  const longestTurnMs = await started
  const [window] = desktop.windows.all()
  const answer = await window?.page.evaluate(expression).then(
    (value) => ({ value }),
    (error: Error) => ({ error: error.message }),
  )
  tell({ kind: 'answer', id, longestTurnMs: longestTurnMs(), ...(answer ?? { error: 'No window is open.' }) })
})
process.channel?.unref() // the application has to stay alive by itself

function tell(message: FromApp): void {
  process.send?.(message)
}
