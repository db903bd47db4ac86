import type { CliSpec } from './cli-spec.ts'
import type { CompletionRequest, JsonSchema } from './provider.ts'

/** All that the agent reads, as one text. Roles are not written: every caller sends one message. */
export function promptText(
  { system, messages, schema }: CompletionRequest,
  { schemaInPrompt, readsNamedSkills }: Pick<CliSpec, 'schemaInPrompt' | 'readsNamedSkills'>,
): string {
  const pieces = [system, ...messages.map((message) => message.content)]
  if (schema && schemaInPrompt) pieces.push(schemaInstruction(schema))
  const text = pieces.filter((piece) => piece !== '').join('\n\n')
  return readsNamedSkills ? withoutSkills(text) : text
}

/** Names a skill no more, though it reads the same. Amounts of money stay as they are. */
function withoutSkills(text: string): string {
  return text.replace(/\$(?=[\w:-]*[a-z_])|(?<=\[)\$/gi, `$$${HIDDEN_SIGN}`)
}

const HIDDEN_SIGN = '\u2060'

/** The answer as it would be without the hidden signs, which the model may have copied, or written out in its JSON. */
export function withoutHiddenSigns(answer: string): string {
  return answer.replace(/\$(?:\u2060|\\u2060)/g, '$$')
}

/** For an agent that takes no schema: the whole schema, because a description loses the exact names. */
function schemaInstruction(schema: JsonSchema): string {
  return [
    'Reply with a single JSON object and nothing else — no prose before or after,',
    'no code fence. It must validate against this JSON Schema:',
    '',
    JSON.stringify(schema, null, 2),
  ].join('\n')
}
