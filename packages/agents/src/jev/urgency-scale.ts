/** The levels that the service chooses from, and the score that each stands for. */
const SCALE: readonly (readonly [anchor: number, level: string])[] = [
  [0, 'Bulk, marketing or automated mail.'],
  [12, 'Parked on someone else who has committed to a date. Nothing to do yet.'],
  [30, 'A reply is needed from the user, without a judgement call.'],
  [55, 'A decision for the user, with no deadline and no money at stake this quarter.'],
  [72, "A safety, workers' compensation or union matter, even without an injury."],
  [80, 'A policy exception that has a precedent, such as approving overtime or a special rate.'],
  [88, 'A capital decision above the sign-off threshold, without which others cannot proceed.'],
  [95, 'Quantifiable money or coverage at stake, with a contractual objection window that only the user can invoke.'],
]

/**
 * The index is the level number, by which reviewDecision pairs each anchor with its probability:
 * level 2 stands for 30.
 */
export const URGENCY_ANCHORS = SCALE.map(([anchor]) => anchor)
/**
 * Comes from the same rows as the anchors, so a text and its score share an index. A row inserted
 * in the middle shifts both together.
 */
export const URGENCY_RUBRIC = SCALE.map(([, level]) => level)
