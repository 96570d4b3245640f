// Files that an answer names, for the people who read it: a click opens them, and pictures are shown.
import { realpath, stat } from 'node:fs/promises'
import { basename, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { FsReply } from '../../../shared/files/tool-requests'
import type { NamedFileRequest } from '../../../shared/sandbox/requests'
import type { Shell } from '../../desktop/shell/shell'
import { readOpenFileBounded } from '../../documents/files/bounded-read'
import { createChatSecrets } from './other-chats'
import { withFileOfRoom } from './read-from-room'
import type { Sandbox } from './sandbox'
import { createWritePathGrant, getSafeUserWriteGrants, isInside, normalizeWindowsShellPath } from './write-grants'

/**
 * What its program only shows or plays. Whatever else a model may have written, such as a script or a page, could run: its
 * folder opens instead. The name has no colon, behind which Windows keeps further files.
 */
const ONLY_SHOWN =
  /^[^:]+\.(txt|md|markdown|csv|tsv|json|ya?ml|log|pdf|epub|rtf|docx?|xlsx?|pptx?|od[tsp]|png|jpe?g|gif|webp|bmp|tiff?|avif|heic|mp3|m4a|aac|flac|ogg|opus|wav|mp4|m4v|mov|avi|mkv|webm)$/i

/** The first of these that there is, in the chat's room or in a folder that people chose for the chat. */
export async function findNamedFile(sandbox: Sandbox, request: NamedFileRequest): Promise<string | null> {
  const { sessionId, workingDirectories = [] } = request
  const room = sandbox.resolveSandboxWorkingDir(sessionId)
  const folders = [...(room ? [createWritePathGrant(room)] : []), ...getSafeUserWriteGrants(workingDirectories)]
  for (const name of request.paths.flatMap(toPath)) {
    for (const { root } of folders) {
      const path = resolve(root, name)
      // Only then is the system asked about it: on Windows a path can lead to another machine.
      if (!folders.some(folder => isInside(folder.root, path) || isInside(folder.canonicalRoot, path))) continue
      const place = await realpath(path).catch(() => null)
      if (place === null || !folders.some(({ canonicalRoot }) => isInside(canonicalRoot, place))) continue
      return createChatSecrets(sandbox.folders.userData, sessionId).resolve(place)
    }
  }
  return null
}

function toPath(name: string): string[] {
  if (!/^file:/i.test(name)) return [normalizeWindowsShellPath(name)]
  try {
    return [fileURLToPath(name)]
  } catch {
    return [] // of another machine
  }
}

/** With the program that shows such files, else its folder opens. */
export async function openNamedFile(
  sandbox: Sandbox,
  request: NamedFileRequest,
  shell: Pick<Shell, 'openFile' | 'showInFolder'>,
): Promise<FsReply> {
  const place = await findNamedFile(sandbox, request)
  if (place === null) return NOT_THERE
  const isOnlyShown = ONLY_SHOWN.test(basename(place)) && (await stat(place)).isFile()
  await (isOnlyShown ? shell.openFile(place) : shell.showInFolder(place))
  return { success: true }
}

const NOT_THERE = { success: false, error: 'File not found' } as const

const PICTURE_MAX_BYTES = 16 * 1024 * 1024

export async function readNamedFile(
  sandbox: Sandbox,
  request: NamedFileRequest,
): Promise<FsReply<{ bytes: Uint8Array }>> {
  const place = await findNamedFile(sandbox, request)
  if (place === null) return NOT_THERE
  const read = await withFileOfRoom(
    place,
    opened => opened === place,
    file => readOpenFileBounded(file, PICTURE_MAX_BYTES),
  )
  return read.success ? read : NOT_THERE
}
