import { expect, test } from 'vitest'
import { findCircles, findForbiddenImports } from './rooms.mjs'

test.each([
  ['src/renderer/engine/messages/a.ts', "import { b } from '../../core/agent/b'", true],
  ['src/renderer/engine/messages/a.ts', "import type { B } from '../../agent/b'", false],
  ['src/renderer/engine/messages/a.ts', "import {\n  b,\n  c,\n} from '../../ui/b'", false],
  ['src/renderer/ui/chat/a.tsx', "const b = await import('../shell/b')", false],
  ['src/renderer/ui/settings/a.tsx', "export { b } from '../chat/b'", true],
  ['src/renderer/ui/brand-new/a.tsx', "import { b } from '../render/b'", false],
  ['src/main/a.ts', "import { readFile } from 'node:fs/promises'", true],
  ['src/shared/a.ts', "import { readFile } from 'node:fs/promises'", false],
  ['src/renderer/core/a.ts', "import { useState } from 'react'", false],
  ['src/main/a.ts', "import type { Bridge } from '../bridge/bridge'", false],
])('%s with %s', (path, text, isAllowed) => {
  expect(findForbiddenImports(path, text)).toHaveLength(isAllowed ? 0 : 1)
})

test('rooms that lead back to each other are found, also over a third one, and mere files are left alone', () => {
  const circle = [
    ['src/main/files/parsing/a.ts', 'src/main/store/b'],
    ['src/main/store/b.ts', 'src/main/log'],
    ['src/main/log.ts', 'src/main/files/c'],
  ] as const
  expect(findCircles(circle)).toEqual([circle.map(([from, to]) => `${from} imports ${to}`)])
  expect(findCircles(circle.slice(1))).toEqual([])
  const files = [
    ['src/main/store/a.ts', 'src/main/store/b'],
    ['src/main/store/b.ts', 'src/main/store/a'],
  ] as const
  expect(findCircles(files)).toEqual([])
})
