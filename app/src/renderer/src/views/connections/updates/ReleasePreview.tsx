import type { UpdateReleasePreview } from '#shared/views/updates.ts'

export interface ReleasePreviewProps {
  readonly version: string
  readonly installedVersion: string | undefined
  /** As the publisher wrote it. Markup in it is text like all else. */
  readonly release: UpdateReleasePreview | undefined
}

export function ReleasePreview({ version, installedVersion, release }: ReleasePreviewProps) {
  return (
    <details className="software-update__release">
      <summary>
        What’s new in {version}
        {installedVersion && (
          <span role="img" aria-label={`Installed ${installedVersion}, available ${version}`}>
            {installedVersion} → {version}
          </span>
        )}
      </summary>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls, and keys must reach its end */}
      <section className="selectable" aria-label={`Release notes for ${version}`} tabIndex={0}>
        {release?.title && <strong>{release.title}</strong>}
        <p>{release?.notes || 'Release notes weren’t included with this update.'}</p>
      </section>
    </details>
  )
}
