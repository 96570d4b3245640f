import { z } from 'zod'
import type { Message } from '../../../shared/session/message'
import { updateToolCallParts } from '../pauses/tool-call-parts'

const DownloadSchema = z.looseObject({ file_path: z.string() })

/** The files that an agent has handed over lie in a folder with the id of their chat. A copied chat names its own. */
export function withOwnArtifacts(message: Message, sessionId: string, copyId: string): Message {
  const follow = (path: string) =>
    path
      .split(/([\\/])/)
      .map(name => (name === sessionId ? copyId : name))
      .join('')
  return updateToolCallParts(
    message,
    ({ toolName }) => toolName === 'create_download',
    part => {
      const { data } = DownloadSchema.safeParse(part.result)
      return data ? { ...part, result: { ...data, file_path: follow(data.file_path) } } : part
    },
  )
}
