import { unemphasised } from './message-lines.ts'

const HEADING_MAX = 64

/** Greetings and sign-offs. */
const CIVILITY =
  /^(?:hi|hey|hello|dear|greetings|good (?:morning|afternoon|evening)|thanks|thank you|many thanks|regards|best|kind regards|warm(?:est)? (?:regards|wishes)|warmly|sincerely|cheers|yours|cordially|all the best|take care|talk soon)(?!\w)/i

/** Words that open a question or an instruction. */
const SENTENCE_OPENER =
  /^(?:can|could|would|will|won't|do|does|did|don't|is|are|was|were|has|have|had|should|shall|may|might|must|let|please|if|when|unless|sorry|just|so)(?!\w)/i

/** The line's text when it reads like a title, else null. A colon would make it a caption or a field. */
export function titleOn(line: string): string | null {
  const text = unemphasised(line)
  const isTitle =
    text.length <= HEADING_MAX &&
    !/[:()<>@]/.test(text) &&
    !/[-–—*_=~]{2}/.test(text) &&
    text.split(/\s+/).length >= 3 &&
    !CIVILITY.test(text) &&
    !SENTENCE_OPENER.test(text) &&
    (!/[.,;!?]$/.test(text) || isShouted(text))
  return isTitle ? text : null
}

function isShouted(text: string): boolean {
  return /[A-Z]{2}/.test(text) && text.toUpperCase() === text
}
