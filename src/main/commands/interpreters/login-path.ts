// Where commands find their programs: people add folders in the files of their login shell.
import { getLogger } from '../../logging/logger'
import { getLoginShellEnvironment } from '../login-shell'

const LOGIN_SHELL_PROBE_TIMEOUT_MS = 5000
const log = getLogger('commands')

let reading: Promise<string | undefined> | null = null

/** Waits for the login shell, but not for long; undefined leaves the path as it is. Read once. */
export function getLoginShellPath(): Promise<string | undefined> {
  if (process.platform === 'win32') return Promise.resolve(undefined)
  reading ??= readPath()
  return reading
}

async function readPath(): Promise<string | undefined> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<undefined>(resolve => {
    timer = setTimeout(() => {
      log.warn(`Login shell probe exceeded ${LOGIN_SHELL_PROBE_TIMEOUT_MS}ms, keeping inherited PATH`)
      resolve(undefined)
    }, LOGIN_SHELL_PROBE_TIMEOUT_MS).unref()
  })
  const read = getLoginShellEnvironment().then(
    ({ PATH }) => mergePaths(process.env.PATH, PATH),
    error => void log.warn('Failed to resolve login shell env, keeping inherited PATH', error),
  )
  const path = await Promise.race([read, late])
  clearTimeout(timer)
  return path ?? undefined
}

/** The folders of the first stay in front. */
export function mergePaths(...paths: (string | undefined)[]): string | undefined {
  const folders = paths.flatMap(path => path?.split(':') ?? []).filter(Boolean)
  return [...new Set(folders)].join(':') || undefined
}
