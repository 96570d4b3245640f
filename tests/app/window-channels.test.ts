// What the page asks of the main process about the window, the machine and the network.
import { once } from 'node:events'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { version } from '../../package.json'
import { type Program, startProgram } from './program'

let program: Program
const folder = mkdtempSync(join(tmpdir(), 'parlane-channels-'))
/**
 * Lies within the other folder, so that files written beside it are outside the program's own
 * data, and one removal takes both.
 */
const userData = join(folder, 'data')

beforeAll(async () => {
  program = await startProgram({ userData })
})
afterAll(async () => {
  await program?.stop()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * Carries the channel and its arguments into the page as one array, and spreads them there. They
 * must be values that can be serialised.
 */
const ask = (...call: unknown[]) =>
  program.page.evaluate(call => (globalThis as any).parlaneBridge.invoke(...call), call)

test('the page learns the path of a picked file, and none of a file that it made itself', async () => {
  const file = join(folder, 'Notes – ä 1.txt')
  writeFileSync(file, 'text')
  // Playwright would hand over a copy, which has no path.
  const client = await program.page.context().newCDPSession(program.page)
  // The expression yields the input element itself, whose object id the next call needs. It also
  // leaves the element in a global, where the page code below finds it.
  const { result } = await client.send('Runtime.evaluate', { expression: PICKER })
  await client.send('DOM.setFileInputFiles', { files: [file], objectId: result.objectId })
  const paths = await program.page.evaluate(() => {
    const picked = (globalThis as any).picker.files[0]
    const { getPathForFile } = (globalThis as any).parlaneBridge
    // The second file exists in memory alone and has no path, which is told by an empty string and
    // not by an error.
    return Promise.all([getPathForFile(picked), getPathForFile(new File(['x'], 'made.txt'))])
  })
  expect(paths).toEqual([file, ''])
})

/**
 * Stands below its first use, which works because the test body runs after the whole module has
 * been evaluated.
 */
const PICKER = "globalThis.picker = Object.assign(document.createElement('input'), { type: 'file' })"

test('a proxy serves the page from the moment that it is set until it is taken away', async () => {
  const asked: string[] = []
  const answer = async (name: string) => {
    const server = createServer((request, response) => {
      // A proxy is asked with the complete address in the request line, a service with the path
      // alone. That is why the record can show which way a request came.
      asked.push(`${name} ${request.url}`)
      response.end(name)
    }).listen(0, '127.0.0.1')
    await once(server, 'listening')
    return server
  }
  // Both listen on port 0, which lets the system choose a free one.
  const [proxy, service] = [await answer('proxy'), await answer('service')]
  const port = (server: Server) => (server.address() as AddressInfo).port
  const read = (url: string) => program.page.evaluate(async url => (await fetch(url)).text(), url)

  await ask('ensureProxy', JSON.stringify({ proxy: `http://127.0.0.1:${port(proxy)}` }))
  expect(await read('http://service.example/models')).toBe('proxy')
  expect(asked).toEqual(['proxy http://service.example/models'])
  // An empty object takes the proxy away. The service then answers at its real address, while the
  // made-up host, which the proxy alone could serve, fails again.
  await ask('ensureProxy', '{}')
  expect(await read(`http://127.0.0.1:${port(service)}/models`)).toBe('service')
  await expect(read('http://service.example/models')).rejects.toThrow()
  for (const server of [proxy, service]) {
    // The browser may keep connections open for reuse, and close alone would wait for them to end.
    server.closeAllConnections()
    server.close()
  }
})

test('the page hears that the system has become dark', async () => {
  // Not awaited here: the promise settles with the change that the next statement causes, so
  // waiting at this point would never end.
  const changed = program.page.evaluate(
    () => new Promise(resolve => (globalThis as any).parlaneBridge.onSystemThemeChange(resolve)),
  )
  await program.page.emulateMedia({ colorScheme: 'dark' })
  expect(await changed).toEqual({})
  expect(await ask('shouldUseDarkColors')).toBe(true)
})

test('the dialog about the program shows once for each version', async () => {
  expect(await ask('getVersion')).toBe(version)
  // Forgets which version was shown last, as before a first start. The first question below
  // answers true and also notes the version, so the second answers false.
  await ask('delStoreValue', 'lastShownAboutDialogVersion')
  expect(await ask('shouldShowAboutDialogWhenStartUp')).toBe(true)
  expect(await ask('shouldShowAboutDialogWhenStartUp')).toBe(false)
})

test('the tools of a model reach the files of people, and none of the program’s own', async () => {
  const picture = join(folder, 'picture.png')
  // These bytes are no valid UTF-8, so a detour through a string would change them and show in the
  // comparison.
  writeFileSync(picture, Buffer.from([0x89, 0, 0xff]))
  const read = await program.page.evaluate(async filePath => {
    const { bytes } = await (globalThis as any).parlaneBridge.invoke('fs:read-image', { filePath })
    return [bytes instanceof Uint8Array, ...bytes]
  }, picture)
  expect(read).toEqual([true, 0x89, 0, 0xff])
  // Covers files at the top of the data folder and one deeper in it. The three channels refuse in
  // different ways: fs:read resolves with an error, parseFileLocally reports the file as
  // unsupported, and copyFileToBlob rejects.
  for (const name of ['config.json', 'secret.key', 'web-view/Default/Preferences']) {
    const error = expect.stringContaining('Access denied')
    const filePath = join(userData, name)
    expect(await ask('fs:read', { filePath })).toEqual({ success: false, error })
    expect(await ask('parseFileLocally', JSON.stringify({ filePath }))).toBe('{"isSupported":false}')
    await expect(ask('copyFileToBlob', 'copy', filePath, 'text/plain')).rejects.toThrow('Access denied')
  }
  // The path is one that may be reached, so the refusal is about the missing content alone.
  await expect(ask('fs:write', { filePath: picture })).rejects.toThrow('fs:write refuses argument 1: content')
})

test('a command that the page asked for ends with it, also one that has not begun', async () => {
  const command = { toolCallId: 'left', command: 'sleep 5', approvalSource: 'full_access' }
  // Listened for before the reload is triggered, or the event could pass unnoticed.
  const loaded = program.page.waitForEvent('load')
  await program.page.evaluate(command => {
    // The call and the reload happen in one go, so the command may not have begun when its page
    // goes away. Nobody waits for the result, as the reload drops the promise.
    void (globalThis as any).parlaneBridge.invoke('skills:user-exec', command)
    location.reload()
  }, command)
  // The same toolCallId leads to the outcome of the first call. Were the command started afresh,
  // it would sleep its five seconds and not be cancelled.
  await loaded
  // Asked for again, a command tells how it ended.
  expect(await ask('skills:user-exec', command)).toMatchObject({ cancelled: true })
})

test('a page that crashed is told in the log', async () => {
  const client = await program.page.context().newCDPSession(program.page)
  // The call may fail as the page dies, so its failure is swallowed and the log is watched
  // instead. No test can use this page afterwards, which is why this one stands last.
  void client.send('Page.crash').catch(() => {})
  await expect.poll(program.log).toContain('Renderer process exited unexpectedly')
})
