import type { CompletionRequest, JsonSchema } from './provider.ts'

/** All that the agent reads, as one text. Roles are not written: every caller sends one message. */
export function promptText({ system, messages, schema }: CompletionRequest, schemaInPrompt = false): string {
  const pieces = [system, ...messages.map((message) => message.content)]
  if (schema && schemaInPrompt) pieces.push(schemaInstruction(schema))
  return pieces.filter((piece) => piece !== '').join('\n\n')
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
