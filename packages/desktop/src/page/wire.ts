/** How the page's own object reaches the background process. Only the script that runs before the page ever holds it. */
export interface Wire {
  /** `files` cross over as files: the background process looks up where they lie, the page never names a path. */
  request(channel: string, args: readonly unknown[], files?: Iterable<File>): Promise<unknown>
  notify(channel: string, args: readonly unknown[]): void
  /** Gives the function that ends exactly this subscription. */
  subscribe(channel: string, listener: (payload: unknown) => void): () => void
}
