// Where the sandbox has the files of a chat. The page tells the model, the main process puts the files there: both ask here.
import { isTextFilePath } from './files/file-kinds'
import { hashText } from './hash-text'
import type { MessageFile } from './session/message'

/** Below the sandbox's working directory. Each upload has a folder of its own in it, as two may share a name. */
export const SANDBOX_ATTACHMENT_DIR = 'attachments'

/** What of a file the main process has to know to put it into the sandbox. */
export interface SandboxSeedAttachment {
  name: string
  /** Of the parsed text; empty when there is none. */
  storageKey: string
  /** Of the file itself. */
  rawStorageKey?: string
  parserType?: string
  id?: string
}

export function toSandboxSeedAttachment(file: MessageFile): SandboxSeedAttachment {
  const { name, storageKey = '', rawStorageKey, parserType, id } = file
  return { name, storageKey, rawStorageKey, parserType, id }
}

/** Whether a text lies beside the file: it is a document that somebody has read. */
export function hasParsedText({
  name,
  storageKey,
  parserType,
}: Omit<SandboxSeedAttachment, 'id'> | MessageFile): boolean {
  return Boolean(storageKey) && !isTextFilePath(name) && parserType !== 'sandbox-raw'
}

/** Tells one upload from another; empty for one that is kept nowhere. */
export function sandboxAttachmentIdentity({ rawStorageKey, storageKey, id }: Partial<MessageFile>): string {
  return rawStorageKey || storageKey || id || ''
}

export function sandboxAttachmentRelPath(name: string, identity: string): string {
  const fileName = sanitizeSandboxAttachmentFileName(name)
  if (!identity) return fileName
  return `${SANDBOX_ATTACHMENT_DIR}/${sandboxAttachmentFingerprint(identity)}/${fileName}`
}

/** Beside the file, its text. */
export function sandboxAttachmentParsedRelPath(relPath: string): string {
  return `${relPath}_parsed.txt`
}

/** 12 hexadecimal digits. */
export function sandboxAttachmentFingerprint(text: string): string {
  return (hashText(text) + hashText(text, 522_970_236)).slice(0, 12)
}

export function sanitizeSandboxAttachmentFileName(name: string): string {
  const last = name.replaceAll('\\', '/').split('/').at(-1)?.trim() || 'file'
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what must go
  const safe = last.replaceAll(/[\0-\x1F]/g, '_')
  return safe === '.' || safe === '..' ? 'file' : safe
}
