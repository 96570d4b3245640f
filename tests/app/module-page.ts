// Runs modules of the page, as they are built for the program, in a browser of their own without the program around.
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { resolve } from 'node:path'
import { type Browser, chromium, type Page } from 'playwright'
import { build, type Rolldown } from 'vite'
import { findChromium } from '../../scripts/chromium.mjs'

export interface ModulePage {
  page: Page
  browser: Browser
  close(): Promise<void>
}

/** Loads the module, a path below the project, in an empty page with an empty storage. */
export async function openModulePage(entry: string): Promise<ModulePage> {
  const files = await buildFiles(entry)
  const server = createServer((request, response) => {
    const file = files.get(request.url ?? '')
    response.writeHead(file === undefined ? 404 : 200, {
      'content-type': request.url === '/' ? 'text/html' : 'text/javascript',
    })
    response.end(file)
  })
  await new Promise<void>(listening => server.listen(0, '127.0.0.1', listening))
  const browser = await chromium.launch({ executablePath: findChromium() })
  const page = await browser.newPage()
  await page.goto(`http://localhost:${(server.address() as AddressInfo).port}/`)
  return {
    page,
    browser,
    async close() {
      await browser.close()
      server.close()
    },
  }
}

/** By address; "/" loads the entry. */
async function buildFiles(entry: string): Promise<Map<string, string | Uint8Array>> {
  const result = (await build({
    configFile: false,
    logLevel: 'error',
    json: { namedExports: false },
    worker: { format: 'es' },
    build: {
      write: false,
      target: 'chrome120',
      modulePreload: false,
      rolldownOptions: { input: resolve(entry), output: { entryFileNames: 'entry.js' } },
    },
  })) as Rolldown.RolldownOutput
  const files = result.output.map(
    file => [`/${file.fileName}`, file.type === 'chunk' ? file.code : file.source] as const,
  )
  return new Map([['/', '<!doctype html><script type="module" src="/entry.js"></script>'], ...files])
}
