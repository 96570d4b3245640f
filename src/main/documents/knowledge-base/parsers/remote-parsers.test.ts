// The parsers that have a service read files, against stand-ins on this machine.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { startMineruService } from '../../../../../tests/services/mineru-service'

const folder = mkdtempSync(join(tmpdir(), 'parlane-parsers-'))
const path = join(folder, 'scan.pdf')
writeFileSync(path, 'a scan')

const mineru = await startMineruService()
/** What the hosted service was asked, without the storage that it names. */
const asked: { url?: string; credential?: string; type?: string; body: string }[] = []
let refusal: object | undefined
const hosted = createServer(async (request, response) => {
  const { authorization: credential, 'content-type': type } = request.headers
  asked.push({ url: request.url, credential, type, body: String(await buffer(request)) })
  if (refusal) return response.writeHead(400).end(JSON.stringify(refusal))
  // Read at each request, because the origin is stubbed only after this server has its port. The
  // upload address leads back to the same server, so uploads land in `asked` too.
  const url = `${process.env.PARLANE_API_ORIGIN}/storage`
  // One answer serves all three requests: the address is for the upload, the content for the last
  // step.
  response.end(JSON.stringify({ data: { url, filename: 'stored.pdf', uuid: '1', content: '# Read by us' } }))
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose a free port, which `address()` can tell only once the server
// listens.
await new Promise(resolve => hosted.once('listening', resolve))
// These stubs must stand before the dynamic imports below. Static imports would be evaluated
// before them.
vi.stubEnv('PARLANE_MINERU_API', mineru.env.PARLANE_MINERU_API)
vi.stubEnv('PARLANE_API_ORIGIN', `http://127.0.0.1:${(hosted.address() as AddressInfo).port}`)
const { MineruParser, testMineruConnection } = await import('./mineru-parser') // reads the addresses when it is loaded
const { ParlaneParser } = await import('../../files/parsing/remote-file-parser')
const { createAfetch } = await import('../../../../shared/models/hosted-service')

afterAll(async () => {
  hosted.close()
  await mineru.close()
  rmSync(folder, { recursive: true })
})
beforeEach(() => {
  // Emptied in place, since the server keeps pushing to this same array.
  asked.length = 0
  refusal = undefined
  mineru.state = 'done'
})

const file = { filename: 'scan.pdf', mimeType: 'application/pdf' }
const askMineru = (token = 'good-token', signal = new AbortController().signal) =>
  new MineruParser(token, 10).parse(path, file, signal)

test('MinerU gives the first text that one meets who goes through its folders', async () => {
  // The walk sorts names folder by folder: `a` comes before `a-1`, `a.md` and `b.md`, and in it
  // `images` has no markdown, so `pages/2.md` wins. Sorting whole paths would give "x" instead,
  // because "-" and "." sort before "/".
  mineru.result = { 'b.md': 'b', 'a.md': 'a', 'a-1/x.md': 'x', 'a/pages/2.md': '2', 'a/images/1.png': 'picture' }
  expect(await askMineru()).toBe('2')
  expect(mineru.uploads.map(({ bytes }) => String(bytes))).toEqual(['a scan'])
  mineru.result = { 'layout.json': '{}' }
  await expect(askMineru()).rejects.toMatchObject({ message: 'No markdown file found in result', code: 'PARSE_FAILED' })
})

test('a failure of MinerU is told by its kind', async () => {
  await expect(askMineru('old-token')).rejects.toMatchObject({ code: 'AUTH_FAILED' })
  mineru.state = 'failed'
  await expect(askMineru()).rejects.toMatchObject({ message: 'page 3 is torn', code: 'PARSE_FAILED' })
  mineru.state = 'running'
  await expect(askMineru()).rejects.toMatchObject({ code: 'TIMEOUT' })
  const stop = new AbortController()
  // Not awaited before the abort, so the signal fires while the parse is under way. Any rejection
  // will do here, as the kind of error is left open.
  const waiting = new MineruParser('good-token', 60_000).parse(path, file, stop.signal)
  stop.abort()
  await expect(waiting).rejects.toThrow()
})

test.each([
  ['good-token', true],
  ['old-token', false],
  ['broken', false], // the service is out of order: nobody knows whether the token is good
])('the token "%s" is accepted: %s', async (token, success) => {
  // Matches `success` alone, so a refusal may carry an error text beside it.
  expect(await testMineruConnection(token)).toMatchObject({ success })
})

test('the hosted parser gets the file from its storage, which learns no credential', async () => {
  const afetch = createAfetch({ type: 'desktop', platform: 'linux', os: 'linux', version: '1' })
  const parse = (credential?: string) =>
    new ParlaneParser(afetch, () => credential).parse(path, file, new AbortController().signal)
  expect(await parse('license')).toBe('# Read by us')
  // Compares the whole list, so the order of the three requests counts, and a further one would
  // fail the test. The middle entry has no credential: a header sent to the storage would show up
  // here. The last body is compared as a string, so the order of its keys counts as well.
  expect(asked).toEqual([
    expect.objectContaining({ url: '/api/files/generate-upload-url', credential: 'license' }),
    { url: '/storage', credential: undefined, type: 'application/pdf', body: 'a scan' },
    expect.objectContaining({
      url: '/api/files/create',
      body: JSON.stringify({
        serviceKey: 'license',
        filename: 'stored.pdf',
        filetype: 'application/pdf',
        returnContent: true,
      }),
    }),
  ])
  await expect(parse()).rejects.toThrow('parser_sign_in_required')
  // The code in the answer of the service must arrive as the `name` in the detail of the error.
  refusal = { success: false, error: { code: 'file_type_not_supported' } }
  await expect(parse('license')).rejects.toMatchObject({ detail: { name: 'file_type_not_supported' } })
})
