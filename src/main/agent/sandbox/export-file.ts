/*
 * Lets people save a file from a room under a name and in a place they pick. A relative path is
 * first looked up in the rooms, then links are resolved, and only a place inside the allowed roots
 * gets as far as the dialog. Refusals and a cancelled dialog come back as replies, while an error
 * during the copy is thrown to the caller.
 */
import { existsSync } from 'node:fs'
import { basename, isAbsolute } from 'node:path'
import { withoutDirections } from '../../../shared/files/file-name'
import type { ExportFileRequest } from '../../../shared/sandbox/requests'
import { copyFromRoom } from './read-from-room'
import type { Sandbox } from './sandbox'
import { isInside, safeRealpathSync } from './write-grants'

type ExportReply = { success: true; localPath: string } | { success: false; error: string }

/** Copies a file of a room, or one that a chat keeps, to a place that people choose. */
export async function exportFileFromSandbox(
  sandbox: Sandbox,
  { sandboxPath, suggestedName }: ExportFileRequest,
  chooseSavePath: (title: string, name: string) => Promise<string | null>,
): Promise<ExportReply> {
  const source = isAbsolute(sandboxPath) ? sandboxPath : sandbox.findInRooms(sandboxPath)
  if (!source) return { success: false, error: 'Cannot resolve relative path: sandbox not initialized' }
  const place = safeRealpathSync(source)
  const roots = sandbox.getSandboxAllowedRoots()
  const mayRead = (path: string) => roots.some(root => isInside(root, path))
  // Asked before whether the file exists, so the reply for a place outside doesn't tell if
  // something is there.
  if (!mayRead(place)) return { success: false, error: 'Access denied: path is outside the sandbox' }
  if (!existsSync(place)) return { success: false, error: `File not found: ${sandboxPath}` }
  const localPath = await chooseSavePath('Save File', withoutDirections(basename(suggestedName || place)))
  // The page knows this text and shows no error.
  if (!localPath) return { success: false, error: 'Save dialog cancelled' }
  await copyFromRoom(place, mayRead, localPath)
  return { success: true, localPath }
}
