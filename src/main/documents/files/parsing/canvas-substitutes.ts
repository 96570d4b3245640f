// The reader of PDF texts asks for drawing classes that this process doesn't have. It never looks at what they draw, so
// these do nothing. They must be in place before the reader is imported.

/** Puts each one in place where the platform has none. */
export function installCanvasSubstitutes(): void {
  const platform = globalThis as Record<string, unknown>
  platform.DOMMatrix ??= DOMMatrixPolyfill
  platform.Path2D ??= Path2DPolyfill
  platform.ImageData ??= ImageDataPolyfill
}

const AFFINE = ['a', 'b', 'c', 'd', 'e', 'f'] as const
const MIRRORED = ['m11', 'm12', 'm21', 'm22', 'm41', 'm42'] as const
const ROWS = [1, 2, 3, 4].flatMap(row => [1, 2, 3, 4].map(column => `m${row}${column}`))

export class DOMMatrixPolyfill {
  a = 1
  b = 0
  c = 0
  d = 1
  e = 0
  f = 0
  declare m11: number
  declare m22: number
  declare m41: number
  declare m42: number

  constructor(values?: unknown) {
    const fields = this as unknown as Record<string, unknown>
    for (const name of ROWS) fields[name] = name[1] === name[2] ? 1 : 0
    if (!Array.isArray(values)) return
    if (values.length === 16) {
      for (const [index, name] of ROWS.entries()) fields[name] = values[index]
      for (const [index, name] of AFFINE.entries()) fields[name] = fields[MIRRORED[index] ?? '']
    } else if (values.length === 6) {
      for (const [index, name] of AFFINE.entries()) fields[name] = fields[MIRRORED[index] ?? ''] = values[index]
    }
  }

  multiplySelf = () => this
  preMultiplySelf = () => this
  translateSelf = () => this
  scaleSelf = () => this
  invertSelf = () => this
  translate = () => new DOMMatrixPolyfill()
  scale = () => new DOMMatrixPolyfill()
}

export class Path2DPolyfill {
  addPath() {}
  moveTo() {}
  lineTo() {}
  bezierCurveTo() {}
  quadraticCurveTo() {}
  closePath() {}
  rect() {}
}

export class ImageDataPolyfill {
  readonly data: Uint8ClampedArray

  constructor(
    readonly width = 0,
    readonly height = 0,
  ) {
    this.data = new Uint8ClampedArray(Math.max(0, width * height * 4))
  }
}
