import { getLogger } from '../../logging/logger'
import type { ShellWindow } from '../shell/shell'

const log = getLogger('deep-links')

/** The first link of the program's own scheme among the arguments of a start. */
export function findDeepLink(args: readonly string[]): string | undefined {
  return args.find(arg => arg.startsWith('parlane://') || arg.startsWith('parlane-dev://'))
}

/** Leads the page to what the link names. The page has to be ready. */
export function handleDeepLink(window: Pick<ShellWindow, 'send'>, url: string): void {
  const standard = url.replace(/^parlane-dev:/, 'parlane:')
  if (!URL.canParse(standard)) return
  const { hostname, pathname, searchParams } = new URL(standard)
  log.info('🔗 Parsed URL:', { hostname, pathname })
  const page = PAGES.get(`${hostname}${pathname}`)
  if (page) window.send('navigate-to', `${page.route}=${encodeURIComponent(searchParams.get(page.parameter) ?? '')}`)
}

const PAGES = new Map([
  ['mcp/install', { route: '/settings/mcp?install', parameter: 'server' }],
  ['provider/import', { route: '/settings/provider?import', parameter: 'config' }],
])
