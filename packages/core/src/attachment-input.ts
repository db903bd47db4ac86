/** One attached file as the text extraction gets it. */
export interface AttachmentInput {
  readonly filename: string
  readonly mimeType?: string
  readonly size?: number
  /** Fetches the file, or gives null when the provider has no bytes for it. */
  readonly load: () => Promise<Uint8Array | null>
}

/** The text of the files that it can read. */
export type AttachmentContext = (attachments: AttachmentInput[]) => Promise<string | null | undefined>
