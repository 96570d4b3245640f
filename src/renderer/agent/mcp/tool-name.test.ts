/*
 * Checks that tool names come out readable where possible, and always accepted and distinct.
 */
import { expect, test } from 'vitest'
import { normalizeToolName } from './tool-name'

test.each([
  ['My  Server', 'search', 'mcp__my_server__search'],
  ['files.v2', 'read', 'mcp__read'],
  ['Dateien für mich', 'read', 'mcp__read'],
  ['', 'x', 'mcp__x'],
])('a tool of "%s" named "%s" is called %s', (server, tool, name) => expect(normalizeToolName(server, tool)).toBe(name))

test('names that services refuse are made fit, and stay different', () => {
  // The first two both turn into files_read, and the long ones differ only beyond the cut, so the
  // hash must separate them.
  const tools = ['files/read', 'files.read', `${'x'.repeat(80)}1`, `${'x'.repeat(80)}2`, 'lesen für dich']
  const names = tools.map(tool => normalizeToolName('a', tool))
  // The prefix takes 8 of 64 characters, which leaves 56.
  for (const name of names) expect(name).toMatch(/^mcp__a__[\w-]{1,56}$/)
  expect(new Set(names).size).toBe(tools.length)
})
