// The texts of a chat that its model reads by their keys: attached files and links, and results of tools that were too
// long for the conversation. Any other key names nothing, as a model may write every key there is.
import { LRUCache } from 'lru-cache'
import { cutText } from '../../../../shared/cut-text'
import { MAX_LINE_LENGTH, truncateLine } from '../../../../shared/files/text-lines'
import type { Message } from '../../../../shared/session/message'
import { TOOL_RESULT_SIZE_LIMIT } from '../../../core/session/streaming'
import type { AttachmentResolver } from '../../../models/messages/attachment-resolver'
import { platform } from '../../../platform/desktop/platform'

const LOCAL = 'local:'
/** A longer page would be put away like the result that it comes from. */
const MAX_RESULT_PAGE = TOOL_RESULT_SIZE_LIMIT - 2000

export interface TextPage {
  /** None is longer than a model is shown. */
  lines: string[]
  totalLines: number
}

/** Lives for one reply. */
export class ChatTexts {
  private readonly files: ReadonlySet<string>
  private readonly results: ReadonlySet<string>
  /** Each call asks for another part of the same text. */
  private readonly split = new LRUCache<string, string[]>({
    maxSize: 32 * 1024 * 1024,
    sizeCalculation: lines => lines.reduce((sum, line) => sum + line.length + 16, 1),
  })

  constructor(
    messages: readonly Message[],
    private readonly attachments: AttachmentResolver,
  ) {
    this.files = new Set(messages.flatMap(listFileKeys))
    this.results = new Set(messages.flatMap(listResultKeys))
  }

  get isEmpty(): boolean {
    return this.files.size + this.results.size === 0
  }

  isResult(key: string): boolean {
    return this.results.has(key)
  }

  /** The lines from a place on, from 0 on, or undefined for a text that is not there. */
  async readPage(key: string, start: number, count: number): Promise<TextPage | undefined> {
    const all = await this.readLines(key)
    if (!all) return undefined
    const lines = all.slice(start, start + count).map(truncateLine)
    if (!this.isResult(key)) return { lines, totalLines: all.length }
    let length = 0
    const end = lines.findIndex(line => {
      length += line.length
      return length > MAX_RESULT_PAGE
    })
    return { lines: end === -1 ? lines : lines.slice(0, end), totalLines: all.length }
  }

  async readLines(key: string): Promise<readonly string[] | undefined> {
    const known = this.split.get(key)
    if (known) return known
    const text = await this.readText(key).catch(() => null) // told like one that is gone
    if (text === null) return undefined
    const lines = this.isResult(key) ? splitResult(text) : text.split('\n')
    this.split.set(key, lines)
    return lines
  }

  private async readText(key: string): Promise<string | null> {
    if (!this.files.has(key) && !this.isResult(key)) return null
    return key.startsWith(LOCAL) ? platform.readLocalFileContent(key.slice(LOCAL.length)) : this.attachments.read(key)
  }
}

/** As the conversation names them. Files that are searched have tools of their own. */
function listFileKeys({ files = [], links = [] }: Message): string[] {
  const writtenOut = files.filter(({ ragMode }) => ragMode !== 'session-retrieval')
  return [
    ...writtenOut.map(({ storageKey, localPath }) => storageKey || (localPath && `${LOCAL}${localPath}`)),
    ...links.map(({ storageKey }) => storageKey),
  ].flatMap(key => key || [])
}

function listResultKeys({ contentParts }: Message): string[] {
  return contentParts.flatMap(part => (part.type === 'tool-call' && part.resultStorageKey) || [])
}

/** Results are mostly JSON, in which a whole text is one line. */
function splitResult(text: string): string[] {
  return text.split(/\n|(?<=\\n)/).flatMap(line => {
    const pieces: string[] = []
    let rest = line
    while (rest.length > MAX_LINE_LENGTH) {
      const piece = cutText(rest, MAX_LINE_LENGTH)
      pieces.push(piece)
      rest = rest.slice(piece.length)
    }
    return [...pieces, rest]
  })
}
