// Where a path leads that a model has written: into the chat's own room, or to the files of the user.
import { normalizeWindowsAbsolutePath } from '../../../shared/windows-path'
import { getOS } from '../../platform/desktop/operating-system'
import { platform } from '../../platform/desktop/platform'
import type { SandboxProvider } from './sandbox-provider'

export interface ToolPathContext {
  provider?: SandboxProvider
  sessionId?: string
  /** Those that people chose for the chat. */
  userWorkingDirectories?: readonly string[]
}

/** The path as its tools take it. Models bring folders along that other agents have. */
export async function resolveToolPath(path: string): Promise<string> {
  return normalizeToolPathForPlatform(await remapUnlessHome(path))
}

// Folders that only models know

const PHANTOM_HOME_PREFIXES = ['/home/user', '/home/sandbox']
const PHANTOM_SANDBOX_DATA_PREFIXES = ['/mnt/data']

/** Where "/home/user" is the real home folder, it means that folder. */
async function remapUnlessHome(path: string): Promise<string> {
  const status = isInside('/home/user', path) ? await platform.sandboxStatus().catch(() => undefined) : undefined
  return remapPhantomHomePath(path, status?.homeDirectory)
}

export function remapPhantomHomePath(path: string, homeDirectory?: string): string {
  const home = homeDirectory?.replace(/\/+$/, '')
  const prefixes = [
    '~',
    ...PHANTOM_HOME_PREFIXES.filter(prefix => prefix !== home),
    ...(getOS() === 'Linux' ? [] : PHANTOM_SANDBOX_DATA_PREFIXES),
  ]
  const prefix = prefixes.find(candidate => isInside(candidate, path))
  return prefix === undefined ? path : path.slice(prefix.length + 1) || '.'
}

// Writing a path in one way

const isWindows = () => getOS() === 'Windows'

function normalizeToolPathForPlatform(path: string): string {
  return (isWindows() && normalizeWindowsAbsolutePath(path)) || path
}

export const isAbsolutePath = (path: string) => path.startsWith('/') || normalizeWindowsAbsolutePath(path) !== null

function normalizeAbsolutePosixPath(path: string): string {
  const segments: string[] = []
  for (const segment of path.split(/[/\\]+/)) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return `/${segments.join('/')}`
}

// Routing

export async function ensureSandbox({ provider, sessionId }: ToolPathContext) {
  if (!provider || !sessionId) return { success: false as const, error: 'Sandbox is not available' }
  return provider.init(sessionId)
}

/** Whether the path is for the chat's own room, which also has the folders that people chose. */
export async function shouldUseSandbox(context: ToolPathContext, path: string): Promise<boolean> {
  if (!context.provider) return false
  if (!isAbsolutePath(path)) return true
  return (
    isSandboxWritableTempPath(path) || isInsideUserWorkingDir(context, path) || (await isInsideChatRoom(context, path))
  )
}

/** Where the file tools write a path unasked, if anywhere. */
export async function findWritablePlace(
  context: ToolPathContext,
  path: string,
): Promise<'room' | 'temporary folder' | undefined> {
  if (!context.provider) return undefined
  if (!isAbsolutePath(path) || (await isInsideChatRoom(context, path))) return 'room'
  if (isInsideUserWorkingDir(context, path)) return (await isAcceptedUserWorkingDir(context, path)) ? 'room' : undefined
  return isSandboxWritableTempPath(path) ? 'temporary folder' : undefined
}

/** Also before the room is made. */
export async function isInsideChatRoom({ provider, sessionId }: ToolPathContext, path: string): Promise<boolean> {
  const root = sessionId && (await provider?.resolveWorkingDirectory(sessionId).catch(() => undefined))
  return root ? isInsideRoot(root, path) : false
}

/** Says where a relative path has led: a model may have meant a folder that people chose for the chat. */
export async function nameWholePath({ provider, sessionId }: ToolPathContext, path: string): Promise<string> {
  if (isAbsolutePath(path)) return path
  const root = sessionId && (await provider?.resolveWorkingDirectory(sessionId).catch(() => undefined))
  return root ? `${root.replaceAll('\\', '/')}/${path.replace(/^(\.\/)+/, '')}` : path
}

export const isInsideUserWorkingDir = ({ userWorkingDirectories = [] }: ToolPathContext, path: string) =>
  isInsideWorkingDirectories(userWorkingDirectories, path)

/** The main process examines each folder when the room is made, and may refuse to have it written unasked. */
export async function isAcceptedUserWorkingDir(context: ToolPathContext, path: string): Promise<boolean> {
  if (!isInsideUserWorkingDir(context, path) || !(await ensureSandbox(context)).success) return false
  return isInsideWorkingDirectories(context.provider?.getAcceptedExtraWritableDirs() ?? [], path)
}

/** A whole disk is no working directory. */
export function isInsideWorkingDirectories(directories: readonly string[], path: string): boolean {
  if (isWindows()) {
    const target = normalizeWindowsAbsolutePath(path)
    const roots = directories.flatMap(directory => normalizeWindowsAbsolutePath(directory) ?? [])
    return target !== null && roots.some(root => !isWindowsFilesystemRoot(root) && isWindowsPathInside(root, target))
  }
  if (!path.startsWith('/')) return false
  const target = normalizeAbsolutePosixPath(path)
  return directories
    .filter(directory => directory.trim())
    .map(normalizeAbsolutePosixPath)
    .some(root => root !== '/' && isInside(root, target))
}

function isInsideRoot(root: string, path: string): boolean {
  const [windowsRoot, windowsPath] = [normalizeWindowsAbsolutePath(root), normalizeWindowsAbsolutePath(path)]
  if (isWindows() && windowsRoot && windowsPath) return isWindowsPathInside(windowsRoot, windowsPath)
  return isInside(root, normalizeAbsolutePosixPath(path))
}

const isSandboxWritableTempPath = (path: string) =>
  !isWindows() && path.startsWith('/') && isInside('/tmp', normalizeAbsolutePosixPath(path))

const isInside = (root: string, path: string) =>
  path === root || path.startsWith(root.endsWith('/') ? root : `${root}/`)

const isWindowsFilesystemRoot = (path: string) => /^([A-Z]:|\\\\[^\\]+\\[^\\]+)\\?$/.test(path)

function isWindowsPathInside(root: string, path: string): boolean {
  const [folder, target] = [root, path].map(name => name.replace(/\\+$/, '').toLocaleLowerCase('en-US'))
  return target === folder || target?.startsWith(`${folder}\\`) === true
}
