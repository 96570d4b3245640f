import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { build } from 'vite'

/** Builds a page that runs only this module, for a shell without the program around it; gives its folder. */
export async function buildPage(entry: string, outDir: string): Promise<string> {
  const lib = { entry, formats: ['es' as const], fileName: 'page' }
  const define = { 'process.env.NODE_ENV': '"production"' }
  await build({
    configFile: false,
    publicDir: false,
    logLevel: 'error',
    define,
    build: { outDir, emptyOutDir: true, lib },
  })
  writeFileSync(join(outDir, 'index.html'), '<!doctype html><script type="module" src="/page.js"></script>')
  return outDir
}
