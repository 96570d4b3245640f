import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

/** Names a proxy as people do it in the settings of their desktop, and gives the environment of that desktop. */
export function setSystemProxy(home: string, address: string): Record<string, string> {
  const settings = join(home, '.config')
  mkdirSync(settings, { recursive: true })
  const proxy = `http://${address.replace(':', ' ')}`
  writeFileSync(
    join(settings, 'kioslaverc'),
    `[Proxy Settings]\nProxyType=1\nhttpProxy=${proxy}\nhttpsProxy=${proxy}\n`,
  )
  return { HOME: home, XDG_CONFIG_HOME: settings, XDG_CURRENT_DESKTOP: 'KDE', KDE_SESSION_VERSION: '5' }
}
