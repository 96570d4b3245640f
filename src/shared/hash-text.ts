const USUAL_BASIS = 2_166_136_261

/** FNV-1a over the text's code units, as 8 hexadecimal digits: tells texts apart, and hides nothing. */
export function hashText(text: string, basis = USUAL_BASIS): string {
  let value = basis
  for (let index = 0; index < text.length; index++) value = Math.imul(value ^ text.charCodeAt(index), 16_777_619)
  return (value >>> 0).toString(16).padStart(8, '0')
}
