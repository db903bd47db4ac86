/** The everyday mail of the testkit as the bridge gives it to the reader. See `vite.config.ts`. */
declare module 'everyday-threads' {
  import type { ThreadMessageView } from '#shared/views/mail.ts'

  const threads: readonly (readonly ThreadMessageView[])[]
  export default threads
}
