// Writes the files and links of messages into their texts, as models get no other sight of them.
import {
  hasParsedText,
  sandboxAttachmentIdentity,
  sandboxAttachmentParsedRelPath,
  sandboxAttachmentRelPath,
} from '../../../shared/sandbox-attachment-paths'
import type { Message, MessageFile, MessageLink } from '../../../shared/session/message'
import { type AttachmentResolver, attachmentResolver as storedTexts } from '../../models/messages/attachment-resolver'
import {
  buildAttachment,
  buildRetrievalAttachment,
  buildSandboxAttachment,
  buildToolOnlyAttachment,
  type FileIndex,
  getAttachmentKey,
} from './attachment-blocks'
import { mergeAttachmentContent } from './attachment-text'

export interface AttachmentOptions {
  attachmentResolver?: AttachmentResolver
  /** The model can read files itself, so that long ones may be cut to a preview. */
  modelSupportToolUseForFile?: boolean
  /** Files are named by their place in the sandbox instead of being written out. */
  sandboxMode?: boolean
}

/** Messages without attachments stay the same objects. */
export async function injectAttachments(
  messages: Message[],
  { attachmentResolver = storedTexts, modelSupportToolUseForFile = false, sandboxMode = false }: AttachmentOptions = {},
): Promise<Message[]> {
  if (sandboxMode) return messages.map(injectSandboxFileMetadata)
  const texts = await readTexts(messages, attachmentResolver)
  return messages.map(message => processMessageAttachments(message, texts, modelSupportToolUseForFile))
}

/** Those that are written out, all at once. A text that is gone is missing. */
async function readTexts(messages: readonly Message[], resolver: AttachmentResolver): Promise<Texts> {
  const attachments = messages.flatMap(({ files = [], links = [] }) => [...files.filter(isWrittenOut), ...links])
  const keys = new Set(attachments.map(({ storageKey }) => storageKey).filter(key => key !== undefined))
  return new Map(await Promise.all([...keys].map(async key => [key, await resolver.read(key)] as const)))
}

type Texts = ReadonlyMap<string | undefined, string | null>
/** Gets the block's place among those of the message, from 1 on. */
type BuildBlock = (index: number) => string

function processMessageAttachments(message: Message, texts: Texts, canReadFiles: boolean): Message {
  const { files = [], links = [] } = message
  const writeOut = (attachment: MessageFile | MessageLink, name: string): BuildBlock | null => {
    const text = texts.get(attachment.storageKey) ?? null
    if (text === null) return null
    return index => buildAttachment({ index, name, key: getAttachmentKey(attachment), text, canReadFiles })
  }
  const describeFile = (file: MessageFile): BuildBlock | null => {
    const { name, storageKey, localPath } = file
    if (!isWrittenOut(file)) {
      const key = getAttachmentKey(file)
      return index => buildRetrievalAttachment({ index, name, key, fileIndex: getFileIndex(file) })
    }
    if (storageKey) return writeOut(file, name)
    if (!localPath || !canReadFiles) return null
    return index => buildToolOnlyAttachment({ index, name, key: `local:${localPath}` })
  }
  return appendBlocks(message, [...files.map(describeFile), ...links.map(link => writeOut(link, link.title))])
}

/** Links are not in the sandbox. */
function injectSandboxFileMetadata(message: Message): Message {
  const { files = [] } = message
  const blocks = files.map((file): BuildBlock => {
    const { name, byteLength } = file
    const path = sandboxAttachmentRelPath(name, sandboxAttachmentIdentity(file))
    return index =>
      buildSandboxAttachment({
        index,
        name,
        key: getAttachmentKey(file),
        byteLength,
        path,
        parsedPath: hasParsedText(file) ? sandboxAttachmentParsedRelPath(path) : undefined,
        fileIndex: isWrittenOut(file) ? undefined : getFileIndex(file),
      })
  })
  return appendBlocks(message, blocks)
}

function appendBlocks(message: Message, blocks: readonly (BuildBlock | null)[]): Message {
  const texts = blocks.filter(build => build !== null).map((build, index) => build(index + 1))
  return texts.length > 0 ? mergeAttachmentContent(message, texts.join('')) : message
}

/** All others are searched. */
const isWrittenOut = ({ ragMode }: MessageFile) => ragMode !== 'session-retrieval'

function getFileIndex(file: MessageFile): FileIndex {
  const status = file.sessionAttachmentIndexStatus ?? file.sessionAttachmentStatus ?? 'pending'
  return { status, blockedReason: file.sessionAttachmentBlockedReason }
}
