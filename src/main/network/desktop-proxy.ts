// The proxy that people have set for their whole desktop. The browser follows it by itself; requests of the main process
// have to ask here. A script that chooses a proxy for each address, which only a browser can run, is not followed.
import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'

/** What is absent is taken from the environment. */
export interface DesktopProxy {
  httpProxy?: string
  httpsProxy?: string
  /** Hosts that are reached without it, with commas between them. */
  noProxy?: string
}

const LONGEST_ANSWER_MS = 2000
const WINDOWS_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings'

export async function readDesktopProxy(): Promise<DesktopProxy> {
  try {
    if (process.platform === 'win32') return readWindowsProxy(await ask('reg', 'query', WINDOWS_KEY))
    if (process.platform === 'darwin') return readMacProxy(await ask('scutil', '--proxy'))
    if (!/kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '')) {
      return readGnomeProxy(await ask('gsettings', 'list-recursively', 'org.gnome.system.proxy'))
    }
    const folder = process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
    return readKdeProxy(await readFile(join(folder, 'kioslaverc'), 'utf8'))
  } catch {
    return {} // This desktop has no such settings, or none were ever made.
  }
}

/** "ProxyServer    REG_SZ    host:port", or one for each kind, as in "http=host:port;https=host:port". */
export function readWindowsProxy(answer: string): DesktopProxy {
  const settings = readPairs(answer, /^\s*(\w+)\s+REG_\w+\s+(.*)$/gm)
  if (Number(settings.ProxyEnable) !== 1) return {}
  const servers = settings.ProxyServer ?? ''
  const { http, https } = readPairs(servers, /(\w+)=([^;]+)/g)
  const one = servers.includes('=') ? undefined : servers
  return describe(http ?? one, https ?? one, settings.ProxyOverride?.split(';'))
}

/** "HTTPSProxy : host" and "HTTPSPort : port", with the exceptions as a numbered list. */
export function readMacProxy(answer: string): DesktopProxy {
  const settings = readPairs(answer, /^\s*(\w+) : (.*)$/gm)
  const server = (kind: 'HTTP' | 'HTTPS') =>
    settings[`${kind}Enable`] === '1' ? `${settings[`${kind}Proxy`]}:${settings[`${kind}Port`]}` : undefined
  const exceptions = [...answer.matchAll(/^\s*\d+ : (.*)$/gm)].map(([, host = '']) => host)
  return describe(server('HTTP'), server('HTTPS'), exceptions)
}

/** "org.gnome.system.proxy.https host 'host'" */
export function readGnomeProxy(answer: string): DesktopProxy {
  const settings = readPairs(answer, /^org\.gnome\.system\.proxy\.?(\w* [\w-]+) (.*)$/gm)
  const value = (name: string) => settings[name]?.replace(/^'|'$/g, '')
  if (value(' mode') !== 'manual') return {}
  const server = (kind: string) => value(`${kind} host`) && `${value(`${kind} host`)}:${value(`${kind} port`)}`
  const exceptions = [...(settings[' ignore-hosts'] ?? '').matchAll(/'([^']+)'/g)].map(([, host = '']) => host)
  return describe(server('http'), server('https'), exceptions)
}

/** "httpsProxy=http://host port" */
export function readKdeProxy(file: string): DesktopProxy {
  const settings = readPairs(file, /^(\w+)=(.*)$/gm)
  if (settings.ProxyType !== '1') return {}
  const server = (value = '') => value.trim().replace(/ (\d+)$/, ':$1') || undefined
  return describe(server(settings.httpProxy), server(settings.httpsProxy), settings.NoProxyFor?.split(','))
}

function describe(http?: string, https?: string, exceptions: readonly string[] = []): DesktopProxy {
  const toAddress = (server: string) => (server.includes('://') ? server : `http://${server}`)
  return {
    ...(http && { httpProxy: toAddress(http) }),
    ...(https && { httpsProxy: toAddress(https) }),
    ...(exceptions.length && { noProxy: exceptions.map(host => host.trim()).join(',') }),
  }
}

const readPairs = (text: string, pattern: RegExp): Partial<Record<string, string>> =>
  Object.fromEntries([...text.matchAll(pattern)].map(([, name, value]) => [name, value?.trim()]))

async function ask(program: string, ...args: string[]): Promise<string> {
  return (await promisify(execFile)(program, args, { timeout: LONGEST_ANSWER_MS, windowsHide: true })).stdout
}
