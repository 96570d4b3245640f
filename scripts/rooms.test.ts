/*
 * Feeds made-up paths and source texts to the four functions of the room checker and compares what
 * they return. The import rules judge a single file by its path and text, the search for circles
 * takes pairs of importing file and import target, and the other two read service declarations and
 * a drawn tree of folders.
 */
import { expect, test } from 'vitest'
import { findCircles, findForbiddenImports, listDescribedRooms, listServiceUses } from './rooms.mjs'

test.each([
  ['src/renderer/engine/sending/a.ts', "import { b } from '../../core/agent/b'", true],
  ['src/renderer/engine/sending/a.ts', "import type { B } from '../../agent/b'", false],
  ['src/renderer/engine/sending/a.ts', "import {\n  b,\n  c,\n} from '../../ui/b'", false],
  ['src/renderer/ui/chat/a.tsx', "const b = await import('../shell/b')", false],
  ['src/renderer/ui/settings/a.tsx', "export { b } from '../chat/b'", true],
  ['src/renderer/ui/brand-new/a.tsx', "import { b } from '../render/b'", false],
  ['src/main/a.ts', "import { readFile } from 'node:fs/promises'", true],
  ['src/shared/a.ts', "import { readFile } from 'node:fs/promises'", false],
  ['src/renderer/core/a.ts', "import { useState } from 'react'", false],
  ['src/main/a.ts', "import type { Bridge } from '../bridge/bridge'", false],
])('%s with %s', (path, text, isAllowed) => {
  // A forbidden import makes exactly one finding, so a statement that takes two names over several
  // lines still counts once.
  expect(findForbiddenImports(path, text)).toHaveLength(isAllowed ? 0 : 1)
})

test('rooms that lead back to each other are found, also over a third one, and mere files are left alone', () => {
  const circle = [
    ['src/main/documents/files/parsing/a.ts', 'src/main/store/b'],
    ['src/main/store/b.ts', 'src/main/log'],
    ['src/main/log.ts', 'src/main/documents/files/c'],
  ] as const
  // The circle comes back as one list of sentences in the order of the imports, with the importing
  // file named in full.
  expect(findCircles(circle)).toEqual([circle.map(([from, to]) => `${from} imports ${to}`)])
  // Without the first import, store leads to log and log to documents/files, but nothing leads
  // back.
  expect(findCircles(circle.slice(1))).toEqual([])
  const files = [
    ['src/main/store/a.ts', 'src/main/store/b'],
    ['src/main/store/b.ts', 'src/main/store/a'],
  ] as const
  expect(findCircles(files)).toEqual([])
})

test('whoever takes a service out of the application knows the room that declares it', () => {
  const service = ['a/replies.ts', 'declare module {\n  interface RendererApplication {\n    replies: Replies\n  }\n}']
  const users = ['const { queue, replies: all } = rendererApplication', 'await rendererApplication.replies.end()']
  // These look alike but take `replies` from a deeper object or from another one, so b/2.ts and
  // b/3.ts are missing below.
  const strangers = ['const { replies } = rendererApplication.settings', 'const { replies } = session']
  const files = [...users, ...strangers].map((text, index) => [`b/${index}.ts`, `${text}\n`])
  expect(listServiceUses([service, ...files] as [string, string][])).toEqual([
    ['b/0.ts', 'a/replies.ts'],
    ['b/1.ts', 'a/replies.ts'],
  ])
})

test('a document describes each room whose name stands in a tree with its purpose', () => {
  const text = 'Some text\n```\nsrc/main/\n  agent/   works\n    mcp/     servers\n    skills/\n  door/    answers\n```'
  // The indentation puts mcp under agent. The folder skills has no purpose beside its name and is
  // left out.
  expect(listDescribedRooms(text)).toEqual(['src/main/agent', 'src/main/agent/mcp', 'src/main/door'])
})
