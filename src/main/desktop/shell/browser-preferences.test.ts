import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { setPreferences } from './browser-preferences'

test.each([
  ['a new profile', undefined, { on: false, page: { zoom: 1 } }],
  ['a damaged file', '{"on": tr', { on: false, page: { zoom: 1 } }],
  ['a file that holds no record', '[1]', { on: false, page: { zoom: 1 } }],
  [
    'what stands there already',
    '{"on":true,"page":{"zoom":2,"font":"Inter"},"place":[1]}',
    { on: false, page: { zoom: 1, font: 'Inter' }, place: [1] },
  ],
  ['another kind of value', '{"page":5}', { on: false, page: { zoom: 1 } }],
])('the browser gets the wanted values with %s', (_, text, expected) => {
  const profile = mkdtempSync(join(tmpdir(), 'parlane-preferences-'))
  onTestFinished(() => rmSync(profile, { recursive: true }))
  const file = join(profile, 'Default', 'Preferences')
  if (text !== undefined) {
    mkdirSync(join(profile, 'Default'))
    writeFileSync(file, text)
  }
  setPreferences(profile, { on: false, page: { zoom: 1 } })
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(expected)
})
