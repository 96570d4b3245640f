/*
 * Follows files into a chat's room and out of it: attachments copied in, files saved by people,
 * artifacts kept beyond the room, pages shown by a local server, and whole chats copied. The tests
 * write the files themselves and run no commands. Each test starts in a new, empty room, while the
 * sandbox and the preview server are shared and earlier rooms stay open beside it. Many tests
 * plant links or paths that lead elsewhere and check that nothing crosses the border of the room.
 */
import {
  existsSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { sandboxAttachmentRelPath } from '../../../shared/sandbox-attachment-paths'
import {
  copySessionArtifacts,
  hasSessionArtifacts,
  persistSandboxArtifact,
  removeSessionArtifacts,
} from './artifacts/artifact-store'
import { PreviewServer, rewriteRootRelativeRefs } from './artifacts/preview-server'
import { exportFileFromSandbox } from './export-file'
import { Sandbox } from './sandbox'
import { seedBlobsToSandbox } from './seed-attachments'

const base = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-seeds-')))
// Comes after tmpdir() was asked for the system's folder and before the sandbox first looks for
// its own, so the rooms lie below base.
vi.stubEnv('TMPDIR', base)
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()

const sandbox = new Sandbox(join(base, 'data'))
const previews = new PreviewServer(sandbox)
// The server stops first, so it serves nothing from folders that are being removed.
afterAll(async () => {
  await previews.stop()
  rmSync(base, { recursive: true })
})

/**
 * Counting up gives each test an id that was not used before, and so an empty folder, without
 * resetting the older rooms.
 */
let chats = 0
let sessionId: string
let room: string
beforeEach(() => {
  sessionId = `chat-${chats++}`
  room = openRoom(sessionId)
})

function openRoom(id: string): string {
  const opened = sandbox.initSandboxWithTempDir(id)
  if (!opened.success) throw new Error(opened.error)
  return opened.workingDirectory
}

/**
 * Gives the path back so that a call can stand where a path is needed, as in a symlink or an
 * opened page.
 */
function write(path: string, text: string): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
  return path
}

// Attachments

const getStoreBlob = vi.fn(async (key: string) => (key.startsWith('no') ? null : `data:text/csv;base64,${btoa(key)}`))
/**
 * The store above knows no key that begins with "no"; for others the content is the key itself, so
 * the text of a file tells which blob it came from. The session id is read at each call and is
 * that of the current test.
 */
const seed = (...items: [targetFilename: string, blobKey: string][]) =>
  seedBlobsToSandbox(
    sandbox,
    { getStoreBlob },
    {
      items: items.map(([targetFilename, blobKey]) => ({ targetFilename, blobKey })),
      sessionId,
    },
  )
const read = (path: string) => readFileSync(join(room, path), 'utf8')

test('an attachment is copied once, and one of the same name beside it', async () => {
  expect(await seed(['a.csv', 'K1'])).toMatchObject({ success: true, results: [{ skipped: false }] })
  // Forgets the first call, so the check below speaks of the second seeding alone: a known
  // attachment is skipped without fetching its blob.
  getStoreBlob.mockClear()
  expect(await seed(['a.csv', 'K1'])).toMatchObject({ success: true, results: [{ skipped: true }] })
  expect(getStoreBlob).not.toHaveBeenCalled()

  // The name is derived from file name and key, so K2 gets a place of its own and K1 keeps
  // "a.csv".
  const other = sandboxAttachmentRelPath('a.csv', 'K2')
  expect(await seed(['a.csv', 'K2'])).toMatchObject({ results: [{ sandboxPath: join(room, other) }] })
  expect([read('a.csv'), read(other)]).toEqual(['K1', 'K2'])
})

// Text can begin with "data:" without being a data URL. Cut at its comma, "data: 1, 2" would
// shrink to " 2"; only the third blob is decoded, from SGk= to "Hi".
test.each([
  ['data:\n  names: [anna, ben]\n', 'data:\n  names: [anna, ben]\n'],
  ['data: 1, 2', 'data: 1, 2'],
  ['data:text/plain;charset=utf-8;base64,SGk=', 'Hi'],
])('the blob %j is the file %j', async (blob, file) => {
  getStoreBlob.mockResolvedValueOnce(blob)
  await seed(['a.yaml', 'K'])
  expect(read('a.yaml')).toBe(file)
})

test('what people or the model have changed stays', async () => {
  write(join(room, 'a.csv'), 'Mine')
  // This file already has the content of the attachment, so it needs no second copy, and the next
  // seeding skips it.
  write(join(room, 'same.csv'), 'K1')
  const place = sandboxAttachmentRelPath('a.csv', 'K1')
  await seed(['a.csv', 'K1'], ['same.csv', 'K1'])
  expect([read('a.csv'), read(place)]).toEqual(['Mine', 'K1'])
  expect((await seed(['same.csv', 'K1'])).results).toMatchObject([{ skipped: true }])
  // Without the list nothing records that the file was once seeded, and the changed text still has
  // to survive.
  rmSync(join(room, '.parlane-attachment-seeds.json'))
  write(join(room, place), 'Changed')
  expect((await seed([place, 'K1'])).success).toBe(true)
  expect(read(place)).toBe('Changed')
})

test('one that can’t be copied doesn’t keep the others, and nothing is written outside', async () => {
  symlinkSync(join(base, 'planted'), join(room, 'link'))
  // In turn: a path that climbs out, a link to a place outside, the room itself, the list of seeds
  // as a file system that ignores case and trailing dots would read it, and a good name whose blob
  // is missing. Results keep the order of the items, so index 4 is "new.csv" and the last is the
  // one that succeeds.
  const bad = ['../x', 'link', '.', '.PARLANE-attachment-seeds.json. ', 'new.csv']
  const reply = await seed(...bad.map(name => [name, name === 'new.csv' ? 'none' : 'K'] as [string, string]), [
    'b.csv',
    'K',
  ])
  expect(reply).toMatchObject({ success: false, error: 'Some attachments failed to seed' })
  expect(reply.results.map(({ success }) => success)).toEqual([false, false, false, false, false, true])
  expect(reply.results[4]?.error).toBe('Blob not found for key: none')
  // Writing through the link would have created this file.
  expect(existsSync(join(base, 'planted'))).toBe(false)
})

test('a list of attachments that a command has made endless holds up nobody', async () => {
  const list = write(join(room, '.parlane-attachment-seeds.json'), '')
  // Makes the list 1.9 GB long without writing that much. It holds no usable entries, so
  // afterwards it names the new attachment only.
  truncateSync(list, 1.9e9)
  expect((await seed(['a.csv', 'K1'])).success).toBe(true)
  expect(JSON.parse(readFileSync(list, 'utf8'))).toEqual({ 'a.csv': 'K1' })
})

// Files that people get

test('people save a file of a room where they want, and no other', async () => {
  write(join(room, 'out/report.txt'), 'Done')
  const target = join(base, 'saved.txt')
  // Plays the save dialog; the wider type lets it answer null later, as when people cancel.
  const choose = vi.fn(async () => target as string | null)
  const save = (sandboxPath: string) => exportFileFromSandbox(sandbox, { sandboxPath }, choose)
  expect(await save('out/report.txt')).toEqual({ success: true, localPath: target })
  expect(choose).toHaveBeenCalledWith('Save File', 'report.txt')
  expect(readFileSync(target, 'utf8')).toBe('Done')
  // U+202E turns the direction of the text, so this name would look like "billexe.pdf". The dialog
  // is offered the name without that character.
  await save(write(join(room, 'bill\u202efdp.exe'), 'x'))
  expect(choose).toHaveBeenLastCalledWith('Save File', 'billfdp.exe')
  choose.mockResolvedValue(null)
  expect(await save(join(room, 'out/report.txt'))).toMatchObject({ error: 'Save dialog cancelled' })
  // The link lies in the room but its target doesn't, and the target decides.
  symlinkSync(write(join(base, 'secret'), 'x'), join(room, 'secret'))
  expect(await save('secret')).toMatchObject({ error: 'Access denied: path is outside the sandbox' })
})

test('what a chat hands over outlives its room, until the chat is deleted', async () => {
  // The default id is read at each call, so it is the chat of this test.
  const persist = (sandboxPath: string, id = sessionId) =>
    persistSandboxArtifact(sandbox, { sandboxPath, sessionId: id })
  write(join(room, 'report.txt'), 'One')
  const kept = await persist('report.txt')
  write(join(room, 'report.txt'), 'Two')
  const artifact = kept.success ? kept.artifactPath : ''
  expect(readFileSync(artifact, 'utf8')).toBe('One')
  // Handing over the kept file by its own path fetches the working copy again, under the same
  // address.
  expect(await persist(artifact)).toEqual(kept) // the newer working copy takes its place
  expect(readFileSync(artifact, 'utf8')).toBe('Two')
  expect(hasSessionArtifacts(sandbox, sessionId)).toBe(true)

  const other = write(join(openRoom('other'), 'x.txt'), 'x')
  // An open room of another chat is still outside for this one, by its full path as by a relative
  // one.
  expect(await persist(other)).toMatchObject({ error: 'Access denied: path is outside the sandbox' })
  expect(await persist('../other/x.txt')).toMatchObject({ error: expect.stringContaining('escapes the sandbox') })
  // Base is the temporary folder of this run, and a file there may be handed over although it lies
  // in no room.
  expect(await persist(write(join(base, 'tmp.txt'), 'x'))).toMatchObject({ success: true })
  expect(await persist('x', '../other')).toMatchObject({ error: 'Invalid session ID' })
  expect(await removeSessionArtifacts(sandbox, sessionId)).toEqual({ success: true })
  // Deleting takes the kept file and the working folder; the filter would name whichever is left.
  expect([artifact, room].filter(path => existsSync(path))).toEqual([])
})

test('a page that is handed over takes along what it is made of, and nothing from elsewhere', async () => {
  // Each entry is found in another way: with a query, from the root, without quotes,
  // percent-encoded, or by import. Addresses in the style sheet start from css/ and the import
  // from js/, but fetch('data.json') starts from the page.
  const files = {
    'index.html':
      '<link href="css/main.css?v=2"><img src=\'/dot.svg\'><script src=js/app.js></script><a href="../plan.txt">',
    'css/main.css': 'body { background: url(../img/sea%20side.png) }',
    'js/app.js': "import './tides.js'; fetch('data.json'); open('token.txt')",
    'js/tides.js': '0',
    'data.json': '{}',
    'dot.svg': '<svg/>',
    'img/sea side.png': 'picture',
  }
  for (const [path, text] of Object.entries({ ...files, 'notes.txt': 'Nobody names it', '../plan.txt': 'x' }))
    write(join(room, 'site', path), text)
  // The script names token.txt, but it is a link out of the room and must stay behind.
  symlinkSync(write(join(base, 'token'), 'secret'), join(room, 'site/token.txt'))
  const kept = await persistSandboxArtifact(sandbox, { sandboxPath: 'site/index.html', sessionId })
  const isKept = (path: string) => kept.success && existsSync(join(dirname(kept.artifactPath), path))
  // Lists what is missing instead of counting, so a failure names the file.
  expect(Object.keys(files).filter(path => !isKept(path))).toEqual([])
  expect(['notes.txt', '../plan.txt', 'token.txt'].filter(isKept)).toEqual([])
})

// Pages

async function open(path: string): Promise<string> {
  // Gives either the address or the error text, so tests can compare both in the same way.
  const reply = await previews.createSandboxHtmlPreviewUrl(path)
  return reply.success ? reply.url : reply.error
}
const get = async (url: string, referer?: string) => {
  const response = await fetch(url, { headers: referer ? { referer } : {} })
  return response.ok ? response.text() : response.status
}

test('a page is shown with what lies beside it, also where it names the root of its site', async () => {
  // The rewriting must touch the script and the background only: "//x/y" names another host, and a
  // link to "/" stays as it is.
  const page =
    '<script src="/a.js"></script><img src="//x/y"><a href="/"><style>body { background: url( "/bg.png" ) }</style>'
  write(join(room, 'site/index.html'), page)
  write(join(room, 'site/a.js'), 'run()')
  write(join(room, 'site/css/main.css'), 'x')
  write(join(room, 'site/bg.png'), 'picture')
  const url = await open(join(room, 'site/index.html'))
  const { origin } = new URL(url)
  const { pathname: site } = new URL('.', url)
  expect(await get(url)).toBe(
    `<script src="${site}a.js"></script><img src="//x/y"><a href="/"><style>body { background: url("${site}bg.png") }</style>`,
  )
  expect(await get(`${origin}${site}a.js`, url)).toBe('run()')
  // An address that was not rewritten is resolved by the referring page, here to site/a.js.
  expect(await get(`${origin}/a.js`, url)).toBe('run()')
  // The style sheet lies in site/css and the picture one folder up, so the search has to climb
  // from the referrer. Without a referrer, as in the next check, there is nowhere to start.
  expect(await get(`${origin}/bg.png`, `${origin}${site}css/main.css`)).toBe('picture')
  expect(await get(`${origin}/a.js`)).toBe(404)
  // Decoded, this goes up from site to the room and on to the folder of all rooms, then down into
  // the same room.
  expect(await get(`${origin}${site}%2E%2E%2F%2E%2E%2F${sessionId}%2Fsite%2Fa.js`)).toBe('run()') // still the same room
})

test('a page with a million beginnings of addresses holds up nobody', () => {
  // Many openings that never close, then one opening followed by a million blanks, without and
  // with a quote. Work that grew with the square of the length would take far too long here.
  // Comparing to a boolean keeps a failure from printing the whole page.
  for (const page of ['url(/a '.repeat(1e6), `url(/a${' '.repeat(1e6)}`, `url("/a${' '.repeat(1e6)}`])
    expect(rewriteRootRelativeRefs(page, '.', '/sandbox/') === page).toBe(true)
  // A closed address loses its blanks and gets the folder b; the quoted one with a blank and
  // parentheses is left alone.
  expect(rewriteRootRelativeRefs('url( /a.png ) url("/a (1).png")', 'b', '/sandbox/')).toBe(
    'url(/sandbox/b/a.png) url("/a (1).png")',
  )
})

test('a request from a place that has no folder above is answered', async () => {
  const url = await open(write(join(room, 'index.html'), 'x'))
  // The referrer decodes to an absolute path, and climbing from there ends at the root, whose
  // parent is itself. A search that waits to meet the room would never stop.
  expect(await get(new URL('/a.js', url).href, url.replace('index.html', '%2Fetc%2Fhosts'))).toBe(404)
})

test('a page sees the files of its own chat only', async () => {
  const otherRoom = openRoom(`${sessionId}-other`)
  // Each page contains the path of its own room, so an answer shows whose page it is.
  const [own, other] = [room, otherRoom].map(folder => write(join(folder, 'index.html'), folder))
  write(join(otherRoom, 'secret.txt'), 'secret')
  const otherAddress = await open(other ?? '')
  const address = await open(own ?? '')
  const { origin } = new URL(address)
  const folder = address.replace('index.html', '')
  const hosts = [address, otherAddress].map(url => new URL(url).hostname)
  if (process.platform !== 'darwin') expect(new Set([...hosts, '127.0.0.1']).size).toBe(3) // cookies know no ports
  expect([await get(otherAddress), await get(address)]).toEqual([otherRoom, room])
  // The last referrer joins this chat's origin with the other chat's path, and still opens
  // nothing.
  for (const referer of [address, otherAddress, `${origin}${new URL(otherAddress).pathname}`])
    expect(await get(`${folder}secret.txt`, referer)).toBe(404)
  expect(await get(`${folder}..%2F${sessionId}-other%2Fsecret.txt`, address)).toBe(404)
})

test('whoever only knows the name of a page, and the port, is not shown it', async () => {
  const { origin } = new URL(await open(write(join(room, 'index.html'), 'x')))
  // The address handed out holds more than the port and the page's name; these paths leave that
  // part out or empty, and the referrer lacks it too.
  for (const path of ['/sandbox/index.html', '/index.html', '/sandbox//index.html'])
    expect(await get(`${origin}${path}`, `${origin}/sandbox/index.html`)).toBe(404)
})

test('only pages are shown, and only under the server’s own name', async () => {
  expect(await open(write(join(room, 'a.txt'), 'x'))).toBe('Preview only supports HTML files')
  expect(await open(write(join(base, 'a.html'), 'x'))).toContain('outside sandbox')
  symlinkSync(join(room, 'a.txt'), join(room, 'b.html'))
  expect(await open(join(room, 'b.html'))).toContain('symlinks not allowed')
  // The ending counts in capitals too.
  const url = new URL(await open(write(join(room, 'c.HTML'), 'x')))
  expect(await get(url.href)).toBe('x')
  const { hostname, port, pathname: path } = url
  // Unlike the address it connects to, the Host header here says localhost. Refusing it keeps out
  // pages whose own host name has been pointed at this machine.
  const status = await new Promise(resolve =>
    request({ host: hostname, port, path, headers: { host: `localhost:${port}` } }, ({ statusCode }) =>
      resolve(statusCode),
    ).end(),
  )
  expect(status).toBe(404)
})

test('a copied chat goes on with the working files, but its links stay links', async () => {
  const copyId = `${sessionId}-copy`
  const copy = join(dirname(room), copyId)
  write(join(room, 'notes/a.txt'), 'mine')
  writeFileSync(join(room, 'run.sh'), 'echo', { mode: 0o755 })
  const secret = write(join(base, 'home/secret'), 'key')
  // One link is relative, one absolute into the room, and one leads outside.
  for (const [name, end] of Object.entries({ near: 'notes/a.txt', far: join(room, 'notes'), out: secret }))
    symlinkSync(end, join(room, name))
  expect(await copySessionArtifacts(sandbox, { sessionId, copyId })).toEqual({ success: true, hasWorkingFiles: true })
  // Changing the original after the copy shows where the copied links lead: "far" still reads
  // "mine", so it must point into the copy and not back to the first room.
  writeFileSync(join(room, 'notes/a.txt'), 'changed')
  expect(openRoom(copyId)).toBe(copy)
  for (const path of ['notes/a.txt', 'near', 'far/a.txt']) expect(readFileSync(join(copy, path), 'utf8')).toBe('mine')
  expect(lstatSync(join(copy, 'run.sh')).mode & 0o777).toBe(0o755)
  // The outer link is copied as a link, so the secret's content doesn't enter the room.
  expect(readlinkSync(join(copy, 'out'))).toBe(secret)
})

test('working files that would take long to copy stay where they are, and that is told', async () => {
  writeFileSync(join(room, 'small'), '')
  writeFileSync(join(room, 'large'), '')
  // 200 million bytes are too many to copy. Then not even the small file is taken and no folder is
  // made, yet the copying of the chat counts as a success.
  truncateSync(join(room, 'large'), 200e6)
  const copyId = `${sessionId}-copy`
  expect(await copySessionArtifacts(sandbox, { sessionId, copyId })).toEqual({ success: true, hasWorkingFiles: false })
  expect(existsSync(join(dirname(room), copyId))).toBe(false)
})
