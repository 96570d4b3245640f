import { expect, test } from 'vitest'
import { completeSettingsPath } from './settings-path'

test.each([
  [undefined, '/settings'],
  ['/', '/settings'],
  ['/settings/', '/settings'],
  ['provider', '/settings/provider'],
  ['/archive', '/settings/archive'],
  ['/settings/provider/openai', '/settings/provider/openai'],
  ['settings', '/settings'],
  ['/settings-of-another', '/settings/settings-of-another'],
  ['/mcp?install=a+b%3D=', '/settings/mcp?install=a+b%3D='],
  ['?install=1', '/settings?install=1'],
])('%s leads to %s', (asked, path) => expect(completeSettingsPath(asked)).toBe(path))
