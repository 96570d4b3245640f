import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { keepOwnWords } from './own-words'

const folder = mkdtempSync(join(tmpdir(), 'parlane-words-'))
const filename = join(folder, 'tides.js')
const far = '\n'.padEnd(2000)
writeFileSync(filename, `const city = "Oslo"${far}\nthrow new Error(\`No tide for \${place.name}\`)${far}"doctor"`)
afterAll(() => rmSync(folder, { recursive: true }))

test.each([
  ["Cannot read properties of undefined (reading 'name')", "Cannot read properties of undefined (reading 'name')"],
  [`Unexpected token 'L', "Letter to "... is not valid JSON`, `Unexpected token '… to "... is not valid JSON`],
  ["ENOENT: no such file or directory, open '/mnt/Ann/will.pdf'", "ENOENT: no such file or directory, open '/…'"],
  ['No tide for Oslo doctor: 404', 'No tide for …: 404'],
  ['connect ECONNREFUSED 192.168.178.23:80', 'connect ECONNREFUSED …'],
  ['Invalid value +49 170 555 12 at 12', 'Invalid value +… at 12'],
  ['没有潮汐 8f3c2a71-9d0e-4711', '…'],
])('%s', async (message, kept) => {
  expect(await keepOwnWords(message, [{ filename, lineno: 3, colno: 7 }])).toBe(kept)
})
