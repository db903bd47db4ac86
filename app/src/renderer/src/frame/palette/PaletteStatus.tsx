import type { PaletteWork } from './use-palette-work.ts'

/** What the palette is doing, or what came of it. */
export function PaletteStatus({ busy, error, notice }: Pick<PaletteWork, 'busy' | 'error' | 'notice'>) {
  const text = error ?? (busy === undefined ? notice : `${busy}…`)
  if (text === undefined) return null
  return (
    <p
      className="command-palette-status"
      data-tone={error ? 'error' : busy ? 'busy' : 'notice'}
      role={error ? 'alert' : 'status'}
      aria-atomic="true"
    >
      {text}
      {busy === undefined && (
        <>
          <span className="command-palette-enter" aria-hidden="true">
            ↵ close
          </span>
          <span className="screen-reader-only"> Press Enter to close.</span>
        </>
      )}
    </p>
  )
}
