export const CJK_CHARACTER_PATTERN =
  /[\u4e00-\u9fff\u3400-\u4dbf\u{20000}-\u{2a6df}\u{2a700}-\u{2b73f}\u{2b740}-\u{2b81f}\u{2b820}-\u{2ceaf}\uf900-\ufaff\u{2f800}-\u{2fa1f}]/u

/** These models publish no tokenizer, only what a character costs. */
export function estimateDeepSeekTokens(text: string): number {
  return createDeepSeekCounter().append(text)
}

/** Takes a text piece by piece, and gives the tokens of all that it has got. */
export function createDeepSeekCounter() {
  let sum = 0
  let isBehindSpace = false
  return {
    append(piece: string): number {
      for (const character of piece) {
        const isSpace = /\s/.test(character)
        if (isSpace) sum += isBehindSpace ? 0 : 1
        else sum += CJK_CHARACTER_PATTERN.test(character) ? 0.6 : 0.3
        isBehindSpace = isSpace
      }
      return Math.max(1, Math.ceil(sum))
    },
  }
}
