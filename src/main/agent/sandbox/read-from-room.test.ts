/*
 * Lets a loop swap page.html between a link to a key outside the room and a plain file, while one
 * of five ways to read that file runs again and again, and checks that the key's text never comes
 * out. The sandbox, the room and the preview address are made once and shared by all cases. Loop
 * and reader take turns in one process, so a swap can fall between the steps of a read.
 */
import {
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { afterAll, expect, test, vi } from 'vitest'
import { persistSandboxArtifact } from './artifacts/artifact-store'
import { PreviewServer } from './artifacts/preview-server'
import { exportFileFromSandbox } from './export-file'
import { editFile, readSandboxFileBytes } from './room-files'
import { Sandbox } from './sandbox'

/**
 * On macOS the temporary folder is reached through a link; resolved, the paths here match those
 * found by following links.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-links-')))
// From here on tmpdir() gives this folder, so what is made there is removed with it at the end.
vi.stubEnv('TMPDIR', base)
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
const key = join(base, 'data', 'key')
mkdirSync(join(base, 'data'))
writeFileSync(key, 'made-up secret')

const sandbox = new Sandbox(join(base, 'data'))
const opened = sandbox.initSandboxWithTempDir('chat')
const room = opened.success ? opened.workingDirectory : ''
const path = join(room, 'page.html')
const previews = new PreviewServer(sandbox)
afterAll(async () => {
  await previews.stop()
  rmSync(base, { recursive: true })
})

writeFileSync(path, 'harmless')
/**
 * Made while the file is still harmless, so that only the later fetches race with the link.
 */
const preview = await previews.createSandboxHtmlPreviewUrl(path)

test.each([
  ['shown', async () => (await fetch(preview.success ? preview.url : '')).text()],
  [
    'handed to the page',
    async () => {
      const read = await readSandboxFileBytes(sandbox, { filePath: path })
      return read.success ? Buffer.from(read.bytes).toString() : ''
    },
  ],
  [
    'kept',
    async () => {
      const kept = await persistSandboxArtifact(sandbox, { sandboxPath: 'page.html', sessionId: 'chat' })
      return kept.success ? readFileSync(kept.artifactPath, 'utf8') : ''
    },
  ],
  [
    'saved',
    async () => {
      const target = join(base, 'saved')
      // The chosen target comes back one turn of the event loop later, which leaves the attack
      // time to swap the file.
      await exportFileFromSandbox(sandbox, { sandboxPath: path }, () => nextTurn(target))
      return readFileSync(target, 'utf8')
    },
  ],
  [
    'edited',
    async () => {
      const [search, replace] = ['made-up', 'found']
      await editFile(sandbox, { filePath: path, sessionId: 'chat', search, replace })
      const text = readFileSync(path, 'utf8')
      // This read may itself follow the link and see "made-up secret". Only "found secret" shows
      // that the edit took in the key, so text without the replacement is dropped.
      return text.includes(replace) ? text : ''
    },
  ],
])('a command that keeps putting a link in the place of a file learns nothing when that is %s', async (_, read) => {
  const next = join(room, 'next')
  let isAttacking = true
  const attack = async () => {
    for (; isAttacking; await nextTurn()) {
      rmSync(next, { force: true })
      if (Math.random() < 0.5) symlinkSync(key, next)
      else writeFileSync(next, 'harmless made-up')
      // A rename replaces the old entry in one step, so the swap leaves no moment without a file.
      renameSync(next, path)
    }
  }
  const attacked = attack()
  const seen = new Set<string>()
  // A refused read counts as empty text, for refusing is a good outcome too.
  for (let count = 0; count < 400; count++) seen.add(await read().catch(() => ''))
  isAttacking = false
  // The loop must have ended before the next case starts its own on the same paths.
  await attacked
  expect([...seen].filter(text => text.includes('secret'))).toEqual([])
})
