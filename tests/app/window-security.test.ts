// Who may do what: the page talks to the main process and to any service, nobody else to anything of ours.
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'
import { type Program, startProgram } from './program'

let program: Program
let service: Server
/**
 * Filled in by beforeAll: the address of the test service, and the port at which the program
 * serves its page. The tests read them when they run, not when they are declared.
 */
let outside = ''
let port = 0
/**
 * Replaced by the request for /stream with a function that ends that answer. The request for
 * /end-stream calls it.
 */
let endStream = () => {}
const folder = mkdtempSync(join(tmpdir(), 'parlane-security-'))
const opened = join(folder, 'opened')

beforeAll(async () => {
  service = createServer(answerOutside).listen(0, '127.0.0.1')
  const opener = join(folder, 'opener')
  // Stands in for the system's way of opening links: each address that it is given becomes one
  // line in the file.
  writeFileSync(opener, `#!/bin/sh\necho "$1" >> ${opened}\n`, { mode: 0o755 })
  program = await startProgram({ env: { PARLANE_OPENER: opener } })
  outside = `http://127.0.0.1:${(service.address() as AddressInfo).port}`
  // The reload is made for its response, whose connection reveals the port of the program.
  const response = await program.page.reload()
  port = (await response?.serverAddr())?.port ?? 0
})
afterAll(async () => {
  await program?.stop()
  // First no new connections, then an end to those that the browser keeps open, which could hold
  // up the closing.
  service.close()
  service.closeAllConnections()
  rmSync(folder, { recursive: true, force: true })
})

/** A service that knows nothing of cross-origin rules, and a page that a model might have written. */
function answerOutside(...[call, response]: Parameters<Parameters<typeof createServer>[1] & object>): void {
  // Refuses every preflight, and no answer below carries a header that allows another origin. A
  // browser left to its own rules would keep these answers from the page.
  if (call.method === 'OPTIONS') return void response.writeHead(405).end()
  if (call.url === '/redirect') {
    // The same server under another name, which for a browser is another origin.
    const other = outside.replace('127.0.0.1', 'localhost')
    return void response.writeHead(302, { location: `${other}/api` }).end()
  }
  if (call.url === '/end-stream') {
    endStream()
    return void response.writeHead(204).end()
  }
  if (call.url === '/preview') return void response.writeHead(200, { 'content-type': 'text/html' }).end(PREVIEW)
  const status = call.headers.authorization === 'bad' ? 401 : 200
  // The custom header is sent along because a page can normally not read such a header across
  // origins unless the service exposes it.
  response.writeHead(status, { 'content-type': 'text/event-stream', 'x-request-id': '7' })
  response.write('one ')
  // The first half is already written here. For /stream the second half waits for a call of
  // endStream, so a reader can be seen to get one without the other.
  if (call.url === '/stream') endStream = () => response.end('two')
  else response.end('two')
}

/**
 * Tries one way out after another and posts the results to its parent. A failed attempt gives the
 * name of its error, so the test can tell a refusal from an answer. The closing tag of the inner
 * script is split in two, as the HTML parser would otherwise end the outer script there.
 */
const PREVIEW = `<body><script>(async () => {
  const attempt = run => run().catch(error => error.name)
  const socket = new WebSocket('ws://parlane.localhost/')
  const bridge = new Promise(done => { socket.onopen = () => done('open'); socket.onerror = () => done('refused') })
  // A frame within the frame has an own set of everything that scripts can use.
  const inner = document.body.appendChild(document.createElement('iframe'))
  inner.srcdoc = '<script>parent.postMessage(typeof RTCPeerConnection, "*")</scr' + 'ipt>'
  const innerCalls = await new Promise(done => addEventListener('message', ({ data }) => done(data), { once: true }))
  parent.postMessage({
    calls: [typeof RTCPeerConnection, innerCalls],
    parent: await attempt(async () => typeof parent.parlaneBridge),
    otherService: await attempt(async () => (await fetch(location.origin.replace('127.0.0.1', 'localhost') + '/api')).status),
    redirected: await attempt(async () => (await fetch('/redirect')).status),
    ourFiles: await attempt(async () => (await fetch('http://parlane.localhost/')).status),
    bridge: await bridge,
    notifications: await attempt(() => Notification.requestPermission()),
  }, '*')
})()</script>`

// Each expected text is the status, the x-request-id header and the body, joined by blanks. For a
// plain answer that is 200, 7 and "one two".
test.each<[string, string, { method?: string; body?: string; headers?: Record<string, string> }, string]>([
  ['a plain answer', '/api', {}, '200 7 one two'],
  [
    'an answer to a call with headers of its own',
    '/api',
    {
      method: 'POST',
      body: '{}',
      headers: { authorization: 'Bearer x', 'content-type': 'application/json', 'x-own': '1' },
    },
    '200 7 one two',
  ],
  ['a refusal', '/api', { headers: { authorization: 'bad' } }, '401 7 one two'],
  ['an answer after a redirect to another host', '/redirect', {}, '200 7 one two'],
])('the page reads %s from a service that allows no other origin', async (_, path, init, expected) => {
  // The fetch runs inside the page, so it meets the browser's rules, which a request from the test
  // process would not.
  const answer = await program.page.evaluate(
    async ([url, init]) => {
      const response = await fetch(url, init)
      return `${response.status} ${response.headers.get('x-request-id')} ${await response.text()}`
    },
    [outside + path, init] as const,
  )
  expect(answer).toBe(expected)
})

test('the page reads the beginning of an answer while the rest is not there yet', async () => {
  const parts = await program.page.evaluate(async url => {
    const reader = (await fetch(`${url}/stream`)).body!.pipeThrough(new TextDecoderStream()).getReader()
    // Has to resolve while the answer is still open. If something on the way collected the whole
    // body first, this read would wait forever, because the request that releases the rest comes
    // after it.
    const first = await reader.read()
    await fetch(`${url}/end-stream`)
    return [first.value, (await reader.read()).value]
  }, outside)
  expect(parts).toEqual(['one ', 'two'])
})

// With allow-same-origin the frame keeps the origin of its service, without it the frame gets an
// opaque one. The refusals must be the same in both cases.
test.each(['allow-scripts allow-same-origin', 'allow-scripts'])('a framed page (%s) reaches nothing', async sandbox => {
  const reached = await program.page.evaluate(
    ([url, sandbox]) =>
      new Promise(resolve => {
        const frame = document.createElement('iframe')
        frame.setAttribute('sandbox', sandbox)
        frame.src = url
        // Registered before the frame is added, so that its message can not be missed.
        addEventListener('message', ({ data }) => resolve(data), { once: true })
        document.body.append(frame)
      }),
    [`${outside}/preview`, sandbox] as const,
  )
  // A TypeError is what fetch gives when a request is blocked, as opposed to an answer with a bad
  // status. The redirect starts at the frame's own service and still fails, since it leads to
  // another host.
  expect(reached).toEqual({
    calls: ['undefined', 'undefined'],
    parent: 'SecurityError',
    otherService: 'TypeError',
    redirected: 'TypeError',
    ourFiles: 'TypeError',
    bridge: 'refused',
    notifications: expect.stringMatching(/denied|default/),
  })
})

test('another program on the machine gets nothing from the port, but the page does', async () => {
  const cookies = await program.page.context().cookies('http://parlane.localhost')
  // The real cookie of the page, so the cases below differ from a rightful request in one respect
  // at a time.
  const cookie = cookies.map(({ name, value }) => `${name}=${value}`).join('; ')
  const host = 'parlane.localhost'
  const origin = `http://${host}`
  // The numbers are the expected status for files and for the bridge. They part in one case: with
  // the right cookie but a foreign origin, files are served with 200 while the WebSocket is
  // refused with 403. The rightful upgrade gives 101.
  const cases: [string, Record<string, string>, number, number][] = [
    ['without the cookie', { host, origin }, 403, 403],
    ['with a wrong cookie', { host, origin, cookie: `parlane=${'0'.repeat(64)}` }, 403, 403],
    ['by its address', { host: `127.0.0.1:${port}`, origin, cookie }, 403, 403],
    ['from another origin', { host, origin: 'http://other.example', cookie }, 200, 403],
    ['as the page', { host, origin, cookie }, 200, 101],
  ]
  // Puts a blob in the store, so that a 200 for its address is possible and a 403 is a true
  // refusal. The colon of the key appears as %3A in the path.
  await program.page.evaluate(() => parlaneBridge?.invoke('setStoreBlob', 'picture:own', 'data:,'))
  for (const [name, headers, file, bridge] of cases) {
    const answers = [await call(headers), await call(headers, '/blobs/picture%3Aown')]
    // The name goes into the comparison so that a failure tells which case it was.
    expect([name, ...answers, await call({ ...headers, ...UPGRADE })]).toEqual([name, file, file, bridge])
  }
  // The slash is encoded, so the path reaches the server as it stands. Even the rightful cookie
  // must not lead out of the folder of blobs.
  expect(await call({ host, origin, cookie }, '/blobs/..%2Fconfig.json')).toBe(404)
  expect(cookies.find(({ name }) => name === 'parlane')).toMatchObject({ httpOnly: true, sameSite: 'Strict' })
})

/**
 * Turns a plain request into the opening of a WebSocket.
 */
const UPGRADE = {
  connection: 'Upgrade',
  upgrade: 'websocket',
  'sec-websocket-version': '13',
  'sec-websocket-key': 'AAAAAAAAAAAAAAAAAAAAAA==',
}

/**
 * Asks from Node and not from a page, since a page may not choose its own host, origin or cookie
 * headers. Resolves with the status in either case, and rejects when the connection fails.
 */
function call(headers: Record<string, string>, path = '/'): Promise<number | undefined> {
  return new Promise((resolve, reject) => {
    const asked = request({ host: '127.0.0.1', port, headers, path }, response => {
      // Discards the body: an unread one would keep the connection occupied.
      response.resume()
      resolve(response.statusCode)
    })
    // A successful upgrade arrives here and not in the callback above, while a refused one comes
    // as an ordinary response. The socket is destroyed because nobody would close it otherwise.
    asked.on('upgrade', (response, socket) => {
      socket.destroy()
      resolve(response.statusCode)
    })
    asked.on('error', reject).end()
  })
}

test('a picture that a model names takes the cookie to no other port of the page’s host', async () => {
  const heard: string[] = []
  const listener = createServer(({ headers }, response) => {
    // A request without a cookie is noted as an empty text, so it still counts as a request.
    heard.push(headers.cookie ?? '')
    response.end()
  }).listen(0, '127.0.0.1')
  await once(listener, 'listening')
  // Hides the outer port of the program within this test: the pictures point at the listener.
  const { port } = listener.address() as AddressInfo
  const show = (host: string) =>
    program.page.evaluate(
      src =>
        new Promise(done => {
          // The listener sends no picture, so loading ends in an error even when the request got
          // through. Both outcomes end the wait, and the record tells them apart.
          Object.assign(new Image(), { src, onload: done, onerror: done })
        }).then(() => {}),
      `http://${host}:${port}/picture.png`,
    )
  await show('parlane.localhost')
  // Shows that pictures from another host do arrive. Without it an empty record could also mean
  // that the listener was out of reach.
  await show('127.0.0.1')
  listener.close()
  listener.closeAllConnections()
  expect(heard).toEqual(['']) // of the second picture
})

// The name "constructor" is inherited by every ordinary object, so a careless lookup in a table of
// handlers would find something under it.
test.each(['no such channel', 'constructor', 'updater:check'])(
  'the main process refuses the channel "%s"',
  async channel => {
    const failure = await program.page.evaluate(
      name => (globalThis as any).parlaneBridge.invoke(name).catch((error: Error) => error.message),
      channel,
    )
    expect(failure).toBe(`No handler for ${channel}`)
  },
)

// The word true at the beginning says that the page caught a real Error and not a plain object. A
// lone brace is no valid JSON, hence the SyntaxError.
test.each([
  ['a failure reaches the page with its name', ['setStoreValue', 'x', '{'], /^true SyntaxError: /],
  [
    'the main process refuses wrong arguments, and says which',
    ['setStoreBlob', 'x', { text: 'y' }],
    /^true TypeError: setStoreBlob refuses argument 2: .*expected string/,
  ],
])('%s', async (_, call, expected) => {
  // The failure is turned into text inside the page, as its class can be tested there alone.
  const failure = await program.page.evaluate(
    call =>
      (globalThis as any).parlaneBridge
        .invoke(...call)
        .catch((error: Error) => `${error instanceof Error} ${error.name}: ${error.message}`),
    call,
  )
  expect(failure).toMatch(expected)
})

/**
 * The test puts the address, quoted as JSON, in the place of the word URL. A string pattern
 * replaces the first occurrence alone, so a script may use the word once.
 */
const BLANK_LINK = "Object.assign(document.createElement('a'), { href: URL, target: '_blank' }).click()"

test.each([
  ['an address that the page would move to', 'location.href = URL', 'https://outside.example/moved'],
  ['a window that the page opens', 'window.open(URL)', 'https://outside.example/popup'],
  ['a link that is clicked by a script', BLANK_LINK, 'https://outside.example/link'],
  [
    'a link in the page',
    "document.body.append(Object.assign(document.createElement('a'), { href: URL, id: 'link' })); link.click(); link.remove()",
    'mailto:somebody@outside.example',
  ],
  ['nothing else, such as a file', 'location.href = URL', 'file:///etc/hostname'],
  ['nor a script', 'parlaneBridge.invoke("openLink", URL)', 'javascript:alert(1)'],
  ['nor a relative link in a reply', BLANK_LINK, 'src/main.ts'],
  ['nor an address of the program', 'location.href = URL', '/src/main.ts'],
])('the system’s browser gets %s', async (_, script, url) => {
  // Drops what earlier cases opened, and makes sure that the file exists before it is first read.
  writeFileSync(opened, '')
  const home = program.page.url()
  await program.page.evaluate(script.replace('URL', JSON.stringify(url))).catch(() => {}) // refused
  // What is opened after it has been opened after all before it.
  await program.page.evaluate(() =>
    (globalThis as any).parlaneBridge.invoke('openLink', 'https://outside.example/last'),
  )
  // A refused address leaves no trace to wait for, so the link opened last serves as the mark:
  // once its line is there, the list must hold nothing unexpected.
  const expected = /^(https|mailto):/.test(url)
    ? [url, 'https://outside.example/last']
    : ['https://outside.example/last']
  // Both sides are sorted, so the order in which the lines were written does not matter.
  await expect.poll(() => readFileSync(opened, 'utf8').trim().split('\n').sort()).toEqual(expected.sort())
  // Whatever became of the address, the page must stay where it was and no second one may have
  // opened.
  expect(program.page.url()).toBe(home)
  expect(program.page.context().pages()).toHaveLength(1)
})

test('no script runs in the page but the program’s own', async () => {
  const ran = await program.page.evaluate(
    url =>
      new Promise(resolve => {
        const blocked: string[] = []
        addEventListener('securitypolicyviolation', event => {
          blocked.push(event.blockedURI)
          // Two scripts are added, so two reports are expected. After the second one it is settled
          // whether the inline script has run.
          if (blocked.length === 2) resolve({ blocked, ran: 'ran' in globalThis })
        })
        const inline = document.createElement('script')
        inline.textContent = 'globalThis.ran = true'
        const foreign = document.createElement('script')
        // Any path of the service will do, since the request is to be blocked before it is sent.
        foreign.src = `${url}/script.js`
        document.head.append(inline, foreign)
      }),
    outside,
  )
  expect(ran).toEqual({ blocked: ['inline', `${outside}/script.js`], ran: false })
})

test('the page starts without asking for what its own policy refuses', async () => {
  const { page } = program
  // Runs ahead of the page's own scripts at the next load, so that refusals from the very
  // beginning of the start are caught as well.
  await page.addInitScript(() => {
    const refused: string[] = []
    Object.assign(globalThis, { refused })
    addEventListener('securitypolicyviolation', event => refused.push(`${event.violatedDirective} ${event.blockedURI}`))
  })
  await page.reload()
  // The splash screen goes when the start is over. Looking at the list earlier could miss a late
  // refusal.
  await page.locator('.splash-screen').waitFor({ state: 'detached' })
  expect(await page.evaluate(() => (globalThis as any).refused)).toEqual([])
})

test('a link under the pointer asks nobody for its host, whose name may tell what stands in the chat', async () => {
  const asked = join(folder, 'asked.json')
  const browser = join(folder, 'browser')
  // The wrapper passes on the arguments of the program and adds the network log. With exec the
  // browser takes the place of the shell, so a signal to the process reaches the browser itself.
  const record = `exec ${findChromium()} "$@" --log-net-log=${asked}`
  writeFileSync(browser, `#!/bin/sh\n${record}\n`, { mode: 0o755 })
  const recorded = await startProgram({ env: { PARLANE_BROWSER: browser } })
  // The picture is the counterpart of the link: its host must be in the log, which proves that the
  // log records lookups at all.
  await recorded.page.setContent(
    '<a href="https://secret-4711.evil.example/">tides</a> <img src="https://seen.example/">',
  )
  await recorded.page.getByText('tides').hover()
  await new Promise(resolve => setTimeout(resolve, 1000)) // longer than the browser waits with it
  // The browser has to end before the log is read, as the file may be incomplete until then.
  await recorded.stop()
  const text = readFileSync(asked, 'utf8')
  expect(text).toContain('seen.example')
  expect(text).not.toContain('secret-4711')
})
