import type { Message } from '../../../../shared/session/message'

export interface AttachmentOptions {
  /** Reads the parsed text of files and links. */
  attachmentResolver?: { read(storageKey: string): Promise<string | null> }
  /** The model can read files itself, so that long ones may be cut to a preview. */
  modelSupportToolUseForFile?: boolean
  /** Files are named by their place in the sandbox instead of being written out. */
  sandboxMode?: boolean
}

/** Stands in until messages have files and links: there are none to write out. */
export async function injectAttachments(messages: Message[], _options: AttachmentOptions): Promise<Message[]> {
  return messages
}
