// Calls from the page to the main process, against a bare WebSocket that echoes between the same two processes.
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { createShell } from '../src/main/desktop/shell/create-shell'
import { buildPage } from './build-page'
import type { Ratio } from './ratio'

interface Result {
  name: string
  times: { ours: number; bare: number }[]
}

export default async function bench(): Promise<Ratio[]> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-bench-'))
  const echo = new WebSocketServer({ port: 0, host: '127.0.0.1', maxPayload: 2 ** 30, perMessageDeflate: false })
  echo.on('connection', socket => socket.on('message', (data, binary) => socket.send(data, { binary })))
  await once(echo, 'listening')
  const { port } = echo.address() as AddressInfo

  const shell = await createShell({
    userData: join(folder, 'data'),
    rendererDir: await buildPage('bench/bridge.page.ts', join(folder, 'page')),
    problem: console.error,
  })
  const results: Result[] = []
  shell.handle('getHostname', () => `ws://127.0.0.1:${port}`)
  shell.handle('getStoreBlob', (_, value) => value)
  shell.handle('appLog', (_, json) => void results.push(JSON.parse(json)))
  const done = new Promise<void>(resolve => shell.handle('relaunch', () => resolve()))
  await shell.openWindow({ minWidth: 0, minHeight: 0, place: () => ({ mode: 'normal' }) })
  await done
  await shell.quit()
  echo.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  return results.map(toRatio)
}

function toRatio({ name, times }: Result): Ratio {
  const [ours, bare] = [median(times.map(time => time.ours)), median(times.map(time => time.bare))]
  return { name, ratio: ours / bare, limit: 2, detail: `${ours.toFixed(0)} ms, bare ${bare.toFixed(0)} ms` }
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0
