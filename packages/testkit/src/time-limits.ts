/** A limit ends what hangs, on the slowest machine too. Nothing is measured with it. */
export const TEST_LIMIT_MS = 120_000
/** A wait ends before its test does, and so says what never came. */
export const WAIT_LIMIT_MS = 110_000
