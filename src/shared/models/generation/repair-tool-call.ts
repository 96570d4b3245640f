// Models wrap the arguments of a tool call in a code fence, add a word before them or leave a comma too many.
// Such text is mended; text that was cut off is not, since half a command or half a file does harm.

/** The repair hook of the SDK: the call with mended arguments, or null when the SDK shall report it as invalid. */
export async function repairToolCallJson<T extends { input: string }>({
  toolCall,
}: {
  toolCall: T
}): Promise<T | null> {
  const input = repairToolCallJsonInput(toolCall.input)
  return input === null ? null : { ...toolCall, input }
}

/** The first reading of the text that holds a whole object, as compact JSON. */
export function repairToolCallJsonInput(input: string): string | null {
  for (const candidate of buildRepairCandidates(input)) {
    const object = parseLeadingObject(candidate)
    if (object) return JSON.stringify(object)
  }
  return null
}

function buildRepairCandidates(input: string): Set<string> {
  const unfenced = stripCodeFence(input)
  const candidates = new Set([input.trim(), unfenced, removeTrailingCommas(unfenced)])
  const span = extractJsonObject(unfenced)
  if (span) candidates.add(span).add(removeTrailingCommas(span))
  return candidates
}

function stripCodeFence(text: string): string {
  const trimmed = text.trim()
  const opening = /^```(?:json|javascript|js)?/i.exec(trimmed)?.[0]
  if (!opening || trimmed.length < opening.length + 3 || !trimmed.endsWith('```')) return trimmed
  return trimmed.slice(opening.length, -3).trim()
}

/** An object within prose. One out of a list would leave the others behind. */
function extractJsonObject(text: string): string | undefined {
  if (text.startsWith('[')) return undefined
  const start = text.indexOf('{')
  const end = text.lastIndexOf('}')
  return start >= 0 && end > start ? text.slice(start, end + 1) : undefined
}

function removeTrailingCommas(text: string): string {
  let result = ''
  let kept = 0
  let comma: number | undefined
  for (const index of findPunctuation(text)) {
    const isClosing = text[index] === '}' || text[index] === ']'
    if (comma !== undefined && isClosing && text.slice(comma + 1, index).trim() === '') {
      result += text.slice(kept, comma)
      kept = comma + 1
    }
    comma = text[index] === ',' ? index : undefined
  }
  return result + text.slice(kept)
}

/** Reads the object that the text begins with, up to the bracket that closes it. Whatever follows is ignored. */
function parseLeadingObject(text: string): object | undefined {
  if (!text.startsWith('{')) return undefined
  let depth = 0
  for (const index of findPunctuation(text)) {
    if (text[index] === '{' || text[index] === '[') depth++
    else if (text[index] !== ',' && --depth === 0) return parseOrNothing(text.slice(0, index + 1))
  }
  return undefined
}

function parseOrNothing(text: string): object | undefined {
  try {
    return JSON.parse(text)
  } catch {
    // The next candidate may do better.
    return undefined
  }
}

/** Where brackets and commas stand that are not part of a string. */
function* findPunctuation(text: string): Generator<number> {
  let inString = false
  for (let index = 0; index < text.length; index++) {
    const character = text.charAt(index)
    if (character === '"') inString = !inString
    else if (inString) index += character === '\\' ? 1 : 0
    else if ('{}[],'.includes(character)) yield index
  }
}
