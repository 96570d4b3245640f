/*
 * Bundles an entry module and its styles with Vite, in memory, and serves them with a bare HTML
 * page over local HTTP. The build is finished before the server starts, so requests are answered
 * from a map of ready files. The caller gets the address and has to call `close` when done.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, type Rolldown } from 'vite'

/** Builds a page from this module and its styles, for a plain browser. */
export async function servePage(entry: string) {
  const { output } = (await build({
    configFile: false,
    logLevel: 'error',
    plugins: [react(), tailwindcss()],
    json: { namedExports: false },
    worker: { format: 'es' },
    build: {
      write: false,
      target: 'chrome120',
      modulePreload: false,
      cssCodeSplit: false,
      rolldownOptions: {
        input: resolve(entry),
        output: { entryFileNames: 'entry.js', assetFileNames: '[name][extname]' },
      },
    },
  })) as Rolldown.RolldownOutput
  const files = new Map(output.map(file => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source]))
  // Both paths have to match what the build yields: `entry.js` is set in its output options, and
  // `style.css` is Vite's name for the styles when they are not split.
  const page = '<!doctype html><link rel="stylesheet" href="/style.css"><script type="module" src="/entry.js"></script>'
  const server = createServer((request, response) => {
    const path = request.url ?? '/'
    const file = path === '/' ? page : files.get(path)
    const type = path === '/' ? 'text/html' : path.endsWith('.css') ? 'text/css' : 'text/javascript'
    response.writeHead(file === undefined ? 404 : 200, { 'content-type': type }).end(file)
  })
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  return {
    address: `http://localhost:${(server.address() as AddressInfo).port}/`,
    close: () => void server.close(),
  }
}
