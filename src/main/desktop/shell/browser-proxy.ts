import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { Browser } from './browser'

/** The browser changes its proxy while it runs only for an extension, so one without any code of its own is loaded. */
export async function setBrowserProxy(browser: Browser, userData: string, rules: string | null): Promise<void> {
  const { id } = await browser.send('Extensions.loadUnpacked', { path: await writeHelper(userData) })
  const expression = `chrome.proxy.settings.set(${JSON.stringify({ value: proxySettings(rules), scope: 'regular' })})`
  for (let tries = 0; tries < 40; tries++) {
    const { targetInfos } = await browser.send('Target.getTargets', { filter: [{ type: 'service_worker' }] })
    const worker = targetInfos.find(target => target.url.startsWith(`chrome-extension://${id}/`))
    if (worker && (await evaluate(browser, worker.targetId, expression))) return
    await setTimeout(50) // its worker takes a moment to start
  }
  throw new Error(`The browser did not take the proxy ${rules}`)
}

/** Reads "host:port" and "scheme://host:port". */
function proxySettings(rules: string | null): object {
  if (!rules) return { mode: 'system' }
  const { protocol, hostname, port } = new URL(rules.includes('://') ? rules : `http://${rules}`)
  const scheme = protocol.slice(0, -1).replace(/^socks$/, 'socks5')
  // An address drops the port that is usual for its scheme.
  const usual = { http: 80, https: 443 }[scheme] ?? 1080
  return { mode: 'fixed_servers', rules: { singleProxy: { scheme, host: hostname, port: Number(port) || usual } } }
}

/** False when the worker has ended under the question, as one of an earlier load may. */
async function evaluate(browser: Browser, targetId: string, expression: string): Promise<boolean> {
  try {
    const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true })
    const answer = await Promise.race([
      browser.send('Runtime.evaluate', { expression, awaitPromise: true }, sessionId),
      setTimeout(300, null),
    ])
    await browser.send('Target.detachFromTarget', { sessionId })
    return answer !== null && !answer.exceptionDetails
  } catch {
    return false
  }
}

async function writeHelper(userData: string): Promise<string> {
  const folder = join(userData, 'web-view-proxy')
  const manifest = {
    manifest_version: 3,
    name: 'Parlane proxy settings',
    version: '1',
    permissions: ['proxy'],
    background: { service_worker: 'worker.js' },
  }
  await mkdir(folder, { recursive: true })
  await writeFile(join(folder, 'manifest.json'), JSON.stringify(manifest))
  await writeFile(join(folder, 'worker.js'), '')
  return folder
}
