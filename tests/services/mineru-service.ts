// Stands in for MinerU: files go up, and the text that a test has set comes down as Markdown in an archive.
import { once } from 'node:events'
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer, json } from 'node:stream/consumers'
import { makeArchive } from './make-archives'

export interface MineruService {
  origin: string
  /** What the program is led here by. */
  env: { PARLANE_MINERU_API: string }
  /** The files that came up. */
  uploads: { bytes: Buffer; headers: IncomingMessage['headers'] }[]
  /** The entries of the archive that comes down. */
  result: Record<string, string>
  /** How the parse went; "running" for as long as a test wants. */
  state: 'done' | 'failed' | 'running'
  close(): Promise<void>
}

const TOKEN = 'good-token'

export async function startMineruService(): Promise<MineruService> {
  let dataId = ''
  const service = {
    uploads: [],
    result: { 'full.md': '# Read by MinerU' },
    state: 'done',
  } as unknown as MineruService

  const server = createServer(async (request, response) => {
    const answer = (status: number, body: unknown) => response.writeHead(status).end(JSON.stringify(body))
    if (request.url === '/upload') {
      service.uploads.push({ bytes: await buffer(request), headers: request.headers })
      // The storage has signed an address for a file without a type.
      return response.writeHead(request.headers['content-type'] ? 403 : 200).end()
    }
    if (request.url === '/result.zip') return response.end(await makeArchive(service.result))
    if (request.headers.authorization === 'Bearer broken') return answer(500, { message: 'out of order' })
    if (request.headers.authorization !== `Bearer ${TOKEN}`) {
      return answer(401, { msgCode: 'A0202', msg: 'user authentication failed', success: false })
    }
    if (request.method === 'POST') {
      const { files } = (await json(request)) as { files: { data_id: string }[] }
      dataId = files[0]?.data_id ?? ''
      if (!dataId) return answer(200, { code: -10002, msg: 'no files' })
      return answer(200, { code: 0, data: { batch_id: 'batch', file_urls: [`${service.origin}/upload`] } })
    }
    const result = { data_id: dataId, state: service.state, err_msg: 'page 3 is torn' }
    const extraction = { ...result, full_zip_url: `${service.origin}/result.zip` }
    return answer(200, { code: 0, data: { extract_result: [{ data_id: 'other', state: 'failed' }, extraction] } })
  }).listen(0, '127.0.0.1')
  await once(server, 'listening')
  service.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  service.env = { PARLANE_MINERU_API: `${service.origin}/api/v4` }
  service.close = async () => {
    server.close()
    server.closeAllConnections()
    await once(server, 'close')
  }
  return service
}
