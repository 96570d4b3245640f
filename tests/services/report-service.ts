// Stands in for the services that take crash reports, usage events and page statistics, and keeps what has arrived.
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { gunzipSync } from 'node:zlib'

export interface Arrived {
  kind: 'crash report' | 'usage event' | 'page statistics'
  /** Tells one from another at a glance. */
  title: string
  text: string
}

export interface ReportService {
  /** What leads the program to it. */
  env: Record<string, string>
  arrived: Arrived[]
  close(): Promise<void>
}

/** `print` hears of each as one line. While `isSilent` gives true, nobody gets an answer. */
export async function startReportService(
  print: (line: string) => void = () => {},
  isSilent = () => false,
): Promise<ReportService> {
  const arrived: Arrived[] = []
  const server = createServer(async (incoming, answer) => {
    answer.setHeader('access-control-allow-origin', '*').setHeader('access-control-allow-headers', '*')
    const body = Buffer.concat(await incoming.toArray())
    if (incoming.method !== 'POST') return void answer.end()
    const text = (body[0] === 0x1f && body[1] === 0x8b ? gunzipSync(body) : body).toString()
    const one = describe(incoming.url ?? '', text)
    arrived.push(one)
    print(`${one.kind}: ${one.title}`)
    if (!isSilent()) answer.end('{}')
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    arrived,
    env: {
      PARLANE_CRASH_REPORTS: `http://${'a'.repeat(32)}@${host}/1`,
      PARLANE_ANALYTICS_ORIGIN: `http://${host}`,
      PARLANE_ANALYTICS_ID: 'G-TRY',
      PARLANE_ANALYTICS_SECRET: 'secret',
      PARLANE_STATISTICS_ORIGIN: `http://${host}`,
      PARLANE_STATISTICS_SITE: 'parlane.example',
    },
    async close() {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
}

function describe(url: string, text: string): Arrived {
  if (url.startsWith('/mp/collect')) {
    const [{ name, params }] = JSON.parse(text).events
    return { kind: 'usage event', title: `${name} ${JSON.stringify(params)}`, text }
  }
  if (url.startsWith('/api/event')) {
    const { name, url: page, props = {} } = JSON.parse(text)
    return { kind: 'page statistics', title: `${name} at ${page} ${JSON.stringify(props)}`, text }
  }
  // An envelope: a line about itself, a line about the event, and the event.
  const { exception, tags } = JSON.parse(text.split('\n')[2] ?? '{}')
  const { type, value } = exception?.values?.[0] ?? {}
  return { kind: 'crash report', title: `${type}: ${value} ${JSON.stringify(tags)}`, text }
}
