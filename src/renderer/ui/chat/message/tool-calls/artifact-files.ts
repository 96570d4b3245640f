// Files that a model hands over, by where they lie and what they are.
import { asRecord } from '../../../../../shared/records'
import type { MessageToolCallPart } from '../../../../../shared/session/message'
import { mediaTypeFromExtension } from '../../../../agent/image/media-type'
import { getFirstStringValue } from './payload'

export function isDownloadArtifact({ toolName, state, result }: MessageToolCallPart): boolean {
  return toolName === 'create_download' && state === 'result' && asRecord(result)?.downloadable === true
}

/** Empty where the call names none. */
export function getArtifactPath({ args, result }: MessageToolCallPart): string {
  return getFirstStringValue(result, ['file_path']) ?? getFirstStringValue(args, ['file_path']) ?? ''
}

export function getLocalFileName(path: string): string {
  return path.split(/[/\\]/).at(-1) || path
}

/**
 * What of a file can be shown here. Only those of a chat's room are read, and none of another machine: the path may come
 * from an imported chat.
 */
export function getPreviewKind(path: string): 'picture' | 'page' | 'text' | undefined {
  const isInRoom = /[/\\]parlane-sandbox[/\\]/.test(path) && !/^[/\\]{2}/.test(path)
  if (!isInRoom) return undefined
  if (mediaTypeFromExtension(path)) return 'picture'
  if (/\.html?$/i.test(path)) return 'page'
  return TEXTS.has(/\.([^.]*)$/.exec(getLocalFileName(path))?.[1]?.toLowerCase() ?? '') ? 'text' : undefined
}

const TEXTS = new Set(
  'txt md markdown json csv tsv log yaml yml toml ini cfg conf xml sql sh bash zsh ts tsx js jsx css scss less vue svelte py java go rs c cpp h hpp rb php'.split(
    ' ',
  ),
)
