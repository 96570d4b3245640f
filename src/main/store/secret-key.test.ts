import { mkdtempSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SecretBox } from './secret-box'
import { damagedKeyFile, loadSecretKeys } from './secret-key'

/** The system's key store, with one entry. */
const keyStore = vi.hoisted(() => ({ password: null as string | null }))
vi.mock('@napi-rs/keyring', () => ({
  AsyncEntry: class {
    getPassword = async () => keyStore.password
    setPassword = async (password: string) => {
      keyStore.password = password
    }
  },
}))

test('the system’s key store gets a key once, and one that is damaged there is not written over', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-key-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const [created] = await loadSecretKeys(folder, true)
  expect(await loadSecretKeys(folder, true)).toEqual([created])
  expect(readdirSync(folder)).toEqual([])

  keyStore.password = 'damaged'
  const [instead] = await loadSecretKeys(folder, true)
  expect(keyStore.password).toBe('damaged')
  expect(await loadSecretKeys(folder, true)).toEqual([instead])
})

test.each([
  ['cut off', (text: string) => text.slice(0, 20)],
  ['empty', () => ''],
  ['overwritten', () => '\0'.repeat(44)],
  ['wrong in one letter', (text: string) => (text[0] === 'A' ? 'B' : 'A') + text.slice(1)],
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
