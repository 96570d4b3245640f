import { expect, test } from 'vitest'
import { findForbiddenImports } from './rooms.mjs'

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
