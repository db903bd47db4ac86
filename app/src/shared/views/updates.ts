/** Plain text about a new version. */
export interface UpdateReleasePreview {
  readonly title: string
  readonly notes: string
}

export type UpdateState =
  | { readonly phase: 'idle' | 'checking' | 'current' }
  | {
      readonly phase: 'available'
      readonly version: string
      readonly release?: UpdateReleasePreview
      /** The user stopped its download. */
      readonly cancelled?: boolean
    }
  | {
      readonly phase: 'downloading'
      readonly version: string
      readonly percent: number
      /** In bytes, like `total`. */
      readonly transferred?: number
      readonly total?: number
      /** Absent, like `secondsRemaining`, while the download stands still. */
      readonly bytesPerSecond?: number
      readonly secondsRemaining?: number
      readonly stalled?: boolean
      readonly cancelling?: boolean
      readonly release?: UpdateReleasePreview
    }
  | {
      readonly phase: 'ready'
      readonly version: string
      readonly release?: UpdateReleasePreview
      readonly installing?: boolean
      /** Why the last try to install failed. */
      readonly installError?: string
    }
  | { readonly phase: 'error'; readonly message: string }
  /** This build has no update feed. */
  | { readonly phase: 'unsupported' }
