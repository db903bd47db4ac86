/**
 * As many as the background process changes at once. An operation can be undone for ten seconds: one after the other, the
 * last of fifty would be too late.
 */
const AT_ONCE = 4

/** Ends with the first refusal, and begins no other then. `onUndone` hears of each that went well. */
export async function undoOperations(
  operationIds: readonly string[],
  onUndone: (operationId: string) => void,
): Promise<void> {
  const waiting = [...operationIds]
  const undoNext = async () => {
    for (let id = waiting.shift(); id !== undefined; id = waiting.shift()) {
      try {
        await window.tolvane.undoMailboxOperation(id)
        onUndone(id)
      } catch (refusal) {
        waiting.length = 0
        throw refusal
      }
    }
  }
  const outcomes = await Promise.allSettled(Array.from({ length: AT_ONCE }, undoNext))
  const refused = outcomes.find((outcome) => outcome.status === 'rejected')
  if (refused) throw refused.reason
}
