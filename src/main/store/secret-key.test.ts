import { mkdtempSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { SecretBox } from './secret-box'
import { damagedKeyFile, loadSecretKeys } from './secret-key'

test.each([
  ['cut off', (text: string) => text.slice(0, 20)],
  ['empty', () => ''],
  ['overwritten', () => '\0'.repeat(44)],
])('a key file that is %s is put aside, and opens its secrets again once it is mended', async (_, damage) => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-key-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const start = async () => new SecretBox(await loadSecretKeys(folder, false))
  const file = join(folder, 'secret.key')
  const old = (await start()).seal('old')
  const sound = readFileSync(file, 'utf8')
  expect(damagedKeyFile).toBeNull()

  writeFileSync(file, damage(sound))
  const without = await start()
  expect(without.open(old)).toBeNull()
  expect(readFileSync(damagedKeyFile!, 'utf8')).toBe(damage(sound))
  const recent = without.seal('recent')

  const mended = join(folder, 'mended')
  writeFileSync(mended, sound)
  renameSync(mended, damagedKeyFile!)
  const again = await start()
  expect(damagedKeyFile).toBeNull()
  expect([again.open(old), again.open(recent)]).toEqual(['old', 'recent'])
})
