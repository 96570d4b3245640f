import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { isWorkDirCaseInsensitive } from './case-insensitive'

const base = mkdtempSync(join(tmpdir(), 'parlane-case-'))
afterAll(() => rmSync(base, { recursive: true }))

test('a folder tells by its own name, or by the one above it when that has no letters', () => {
  for (const name of ['Same/2024', 'Other', 'oTHER']) mkdirSync(join(base, name), { recursive: true })
  symlinkSync('Same', join(base, 'sAME')) // as a system shows it that does not tell them apart
  expect(isWorkDirCaseInsensitive(join(base, 'Same'))).toBe(true)
  expect(isWorkDirCaseInsensitive(join(base, 'Same', '2024'))).toBe(true)
  expect(isWorkDirCaseInsensitive(join(base, 'Other'))).toBe(false)
})
