import { build, type Rolldown } from 'vite'

/** A module of the page as one script, for a page of the program that already runs. */
export async function buildPageScript(entry: string): Promise<string> {
  const result = await build({
    configFile: false,
    logLevel: 'error',
    define: { 'process.env.NODE_ENV': '"production"' },
    build: { write: false, lib: { entry, formats: ['iife'], name: 'page' }, target: 'chrome120' },
  })
  const [{ output }] = result as [Rolldown.RolldownOutput]
  return output[0].code
}
