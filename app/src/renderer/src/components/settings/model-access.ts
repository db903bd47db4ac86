/** Who reads the mail that agents work on, whichever routes are configured. */
export const MODEL_ACCESS =
  'With the default route, a thread’s messages — subject, sender and body — are sent to the Codex CLI on this machine, which sends them to OpenAI under your own ChatGPT subscription. Other configured Claude/API routes send their context to Anthropic.'

export const CODEX_KEEPS_NOTHING =
  'Codex runs in ephemeral mode, so TolvaneMail does not add plaintext Codex session files here.'
