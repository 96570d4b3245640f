// People take what they have to another place: the archive that the program writes, seen from outside.
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Uint8ArrayReader, Uint8ArrayWriter, ZipReader } from '@zip.js/zip.js'
import { afterAll, beforeAll, expect, test } from 'vitest'
import {
  type BackupManifest,
  BackupManifestSchema,
  validateBackupManifestGraph,
} from '../../src/shared/backup/manifest'
import { decodeStoredBlob } from '../../src/shared/backup/stored-blob'
import { SECRET, settingsWithSecrets } from '../services/settings-with-secrets'
import { fillProfile, writeFullSettings } from './full-profile'
import { type Program, startProgram } from './program'

/**
 * Everything that the tests write lies under this one folder, so a single removal at the end
 * clears it all.
 */
const home = mkdtempSync(join(tmpdir(), 'parlane-home-'))
const userData = join(home, 'data')
const target = join(home, 'documents', 'backup.zip')
let program: Program
let blobs: Record<string, string>

beforeAll(async () => {
  mkdirSync(userData)
  // The archive gets a folder to itself, so that a listing of it shows whether an export left
  // anything else behind.
  mkdirSync(join(home, 'documents'))
  writeFullSettings(userData)
  // The system's dialog for saving a file. People close it, think about it, or choose this place.
  const dialog = `#!/bin/sh
    [ -e "${home}/closed" ] && exit 1
    [ -e "${home}/thinking" ] && exec sleep 100
    echo "${target}"`
  // The file must be executable to stand in for the dialog. Its exec puts sleep in the place of
  // the shell, so whoever ends the process ends the sleep too, and no child is left running.
  writeFileSync(join(home, 'zenity'), dialog, { mode: 0o755 })
  // The folder comes first in PATH, so this zenity is found before one that the system may have.
  program = await startProgram({ userData, env: { PATH: `${home}:${process.env.PATH}` } })
  blobs = await fillProfile(program.page)
  await program.page.evaluate(() => location.assign('#/about?settings=general'))
})
afterAll(async () => {
  // The program stops before its folder goes, or it could still write there during the removal.
  await program?.stop()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

const press = (name: string) => program.page.getByRole('button', { name, exact: true }).click()

/**
 * Unpacks the whole archive into memory, by path. With checkSignature the checksum of each entry
 * is compared as it is read, so a damaged archive fails here and not in some later comparison.
 */
async function readArchive(): Promise<Map<string, Buffer>> {
  const reader = new ZipReader(new Uint8ArrayReader(readFileSync(target)), { checkSignature: true })
  const files = new Map<string, Buffer>()
  for (const entry of await reader.getEntries()) {
    if (!entry.directory) files.set(entry.filename, Buffer.from(await entry.getData(new Uint8ArrayWriter())))
  }
  return files
}

/**
 * A path that the archive lacks gives null, so the expectation fails with a readable difference
 * instead of a parse error.
 */
const readJson = (files: ReadonlyMap<string, Buffer>, path: string) => JSON.parse(files.get(path)?.toString() ?? 'null')

test('a backup holds everything that people have, and none of their secrets', async () => {
  const { page } = program
  await press('Export Selected Data')
  await page.getByText('Backup exported successfully').waitFor()

  const files = await readArchive()
  // The schema checks the shape of the manifest and throws if it is wrong. The call after it needs
  // a manifest that has passed.
  const manifest: BackupManifest = BackupManifestSchema.parse(readJson(files, 'manifest.json'))
  validateBackupManifestGraph(manifest)
  expect(manifest.warnings).toEqual([])
  expect(manifest.sessions.map(({ id }) => id).sort()).toEqual(['hidden', 'kites', 'letters', 'tools'])
  expect(manifest.stats).toMatchObject({ resourceCount: 6, deduplicatedResourceCount: 2 })
  // One stored file can serve several keys: a resource with the keys a and b yields two pairs with
  // the same text. Spread out like this, the archive can be compared with the blobs as they were
  // put into the profile.
  const stored = manifest.resources.flatMap(({ path, encoding, mimeType, originalStorageKeys }) => {
    const text = decodeStoredBlob(files.get(path) ?? Buffer.alloc(0), encoding, mimeType)
    return originalStorageKeys.map(key => [key, text])
  })
  expect(Object.fromEntries(stored)).toEqual(blobs)
  expect(readJson(files, 'copilots.json')).toMatchObject([{ name: 'Cook' }])
  expect(readJson(files, 'session-settings.json')).toMatchObject({
    'agent-soul': { content: 'Be kind.' },
    'agent-memories': [{ content: 'Likes tea' }],
    'copilot-memories': { cook: [{ content: 'Likes salt' }] },
  })
  expect(readJson(files, 'settings.json')).toMatchObject({ fontSize: 15 })
  // The search runs over the unpacked contents, where compression cannot hide the text. It
  // collects paths, so a failure names the files that hold the secret.
  expect([...files].filter(([, content]) => content.includes(SECRET)).map(([path]) => path)).toEqual([])
  expect(readdirSync(join(home, 'documents'))).toEqual(['backup.zip'])
})

test.each(['closed', 'thinking'])(
  'an export that gets no place, the dialog %s, leaves the earlier backup whole',
  async answer => {
    const { page } = program
    // The earlier backup is the one that the test before this wrote, so these cases cannot run
    // alone.
    const before = readFileSync(target)
    // An empty file with this name is the signal to the dialog script, which looks for it each
    // time it is called.
    writeFileSync(join(home, answer), '')
    await press('Export Selected Data')
    // The closed dialog ends by itself with code 1. The thinking one would sleep for 100 seconds,
    // so here the export is called off from within the program.
    if (answer === 'thinking') await press('Cancel')
    await page.getByText('Export canceled').waitFor()
    rmSync(join(home, answer))
    expect(readFileSync(target).equals(before)).toBe(true)
    expect(readdirSync(join(home, 'documents'))).toEqual(['backup.zip'])

    // With the signal gone, the next export must succeed: a canceled one may not block those after
    // it.
    await press('Export Selected Data')
    await page.getByText('Backup exported successfully').waitFor()
  },
)

test('people may take their keys along', async () => {
  const { page } = program
  await page.getByRole('checkbox', { name: 'API Key' }).check()
  await page.getByRole('checkbox', { name: 'Chat History' }).uncheck()
  // The archive of the earlier tests has to go, or the poll below would be content with it at
  // once. Reading starts as soon as the file exists, so this also relies on the file appearing
  // whole.
  rmSync(target)
  await press('Export Selected Data')
  await expect.poll(() => existsSync(target)).toBe(true)
  const files = await readArchive()
  expect(readJson(files, 'settings.json')).toMatchObject({ providers: settingsWithSecrets.providers })
  expect(readJson(files, 'manifest.json')).toMatchObject({ sessions: [] })
})
