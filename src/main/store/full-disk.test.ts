// Whatever the main process writes while its disk gets full: what it has confirmed is there, and a failure leaves the
// old text and nothing beside it.
import { existsSync, linkSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { repeatWhileEachWriteFails } from '../../../tests/each-write-fails'
import { doors } from '../../../tests/file-writes'
import { BackupArchive } from '../backup/backup-archive'
import { Archive } from '../documents/files/parsing/archive'
import { replaceText } from '../documents/files/replace-text'
import { SecretBox } from './secret-box'
import { Store } from './store'

vi.mock('node:fs/promises', async importOriginal => {
  const { watchFileWrites } = await import('../../../tests/file-writes')
  return watchFileWrites(await importOriginal())
})

vi.spyOn(console, 'error').mockImplementation(() => {}) // the log of all these failures

interface Road {
  write(folder: string, text: string): Promise<void>
  read(folder: string): unknown
}

const open = (folder: string) => new Store(folder, new SecretBox([new Uint8Array(32)]))
const settings: Road = {
  write: (folder, text) => open(folder).set('settings', text),
  read: folder => open(folder).get('settings'),
}
const blob = (key: string): Road => ({
  write: (folder, text) => open(folder).blobs.setStoreBlob(key, text),
  async read(folder) {
    const { blobs } = open(folder)
    const text = await blobs.getStoreBlob(key)
    expect(await blobs.listStoreBlobKeys()).toEqual(text === null ? [] : [key])
    return text ?? undefined
  },
})
const LONG_KEY = `link:https://a.example/${'a'.repeat(300)}`
const copy: Road = {
  async write(folder, text) {
    writeFileSync(`${folder}.txt`, text)
    await open(folder).blobs.copyFileToBlob(LONG_KEY, `${folder}.txt`, '')
  },
  async read(folder) {
    const url = await blob(LONG_KEY).read(folder)
    return typeof url === 'string' ? Buffer.from(url.slice('data:;base64,'.length), 'base64').toString() : undefined
  },
}
const file: Road = {
  write: (folder, text) => replaceText(join(folder, 'notes'), text, async () => {}),
  read: folder => (existsSync(join(folder, 'notes')) ? readFileSync(join(folder, 'notes'), 'utf8') : undefined),
}
/** It can't be replaced, or its other name would keep the old text. */
const fileWithTwoNames: Road = {
  async write(folder, text) {
    await file.write(folder, text)
    if (!existsSync(join(folder, 'twin'))) linkSync(join(folder, 'notes'), join(folder, 'twin'))
  },
  read: folder => readFileSync(join(folder, 'twin'), 'utf8'),
}
const backup: Road = {
  async write(folder, text) {
    const archive = await BackupArchive.create(join(folder, 'backup.zip'), open(folder).blobs)
    try {
      await archive.addText('manifest.json', Buffer.from(text), true)
      await archive.finish()
    } catch (error) {
      await archive.discard()
      throw error
    }
  },
  async read(folder) {
    const path = join(folder, 'backup.zip')
    return existsSync(path) ? Archive.use(path, archive => archive.readText('manifest.json')) : undefined
  },
}

test.each<[string, Road, string?]>([
  ['the first settings', settings],
  ['changed settings', settings, 'old'],
  ['a blob', blob('picture:1')],
  ['a blob in the place of another', blob('picture:1'), 'old'],
  ['a blob with a long key', blob(LONG_KEY)],
  ['a copy of a file', copy],
  ['a new file of people', file],
  ['a changed file of people', file, 'old'],
  ['a shorter one', file, 'the old text was long'],
  ['a changed file with two names', fileWithTwoNames, 'old'],
  ['a backup', backup],
  ['a backup in the place of another', backup, 'old'],
])('%s', async (_, { write, read }, old) => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-full-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  await repeatWhileEachWriteFails(doors, async attempt => {
    const home = mkdtempSync(join(folder, 'home-'))
    if (old) await write(home, old)
    // The name of a blob that there isn't is read by nobody.
    const listFiles = () =>
      readdirSync(home, { recursive: true }).filter(name => !/parlane-blobs$|\.key$/.test(`${name}`))
    const files = listFiles()
    if (await attempt(() => write(home, 'the new text'))) {
      expect(await read(home)).toBe(old)
      expect(listFiles()).toEqual(files)
      await write(home, 'the new text')
    }
    expect(await read(home)).toBe('the new text')
  })
})
