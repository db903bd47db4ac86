/** The fields that a request asks for, each with those inside it, or null for all of them. */
export type WantedFields = ReadonlyMap<string, WantedFields | null>

/** Reads Google's notation: "id,payload(headers,body(size))". */
export function readFields(text: string): WantedFields {
  const tokens = text.match(/\w+|[(),]/g) ?? []
  const group = () => {
    const fields = new Map<string, WantedFields | null>()
    for (let token = tokens.shift(); token && token !== ')'; token = tokens.shift()) {
      if (token === ',') continue
      if (tokens[0] !== '(') fields.set(token, null)
      else {
        tokens.shift()
        fields.set(token, group())
      }
    }
    return fields
  }
  return group()
}

/** What Gmail leaves of an answer for which fields were named. */
export function selected(value: unknown, fields: WantedFields | null): unknown {
  if (fields === null || typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map((each) => selected(each, fields))
  const kept = Object.entries(value).filter(([name]) => fields.has(name))
  return Object.fromEntries(kept.map(([name, content]) => [name, selected(content, fields.get(name) ?? null)]))
}
