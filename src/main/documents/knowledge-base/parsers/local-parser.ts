import { readFile } from 'node:fs/promises'
import { isEpubFilePath, isOfficeFilePath, isTextFilePath } from '../../../../shared/files/file-kinds'
import type { ModelObject } from '../../../../shared/models/providers/model-object'
import { type DocumentParser, limitTime } from './parser'

const OLD_OFFICE_FILE = /\.(doc|xls|ppt)$/i
const LONGEST_LOOK_SECONDS = 5 * 60
const INSTRUCTIONS = 'OCR the following image into Markdown. Do not surround your output with triple backticks.'

/** Not every text has a name that tells: the page also takes what the system knows as one. */
export const isText = (path: string, mimeType: string) => isTextFilePath(path) || mimeType.startsWith('text/')

/** Reads documents on this machine, and has a model that can see read pictures. */
export class LocalParser implements DocumentParser {
  constructor(
    private readonly readDocument: (path: string, signal: AbortSignal) => Promise<string>,
    /** None where people have chosen none. */
    private readonly getVisionModel: () => Promise<ModelObject | undefined>,
  ) {}

  async parse(path: string, { mimeType }: { mimeType: string }, signal: AbortSignal): Promise<string> {
    if (OLD_OFFICE_FILE.test(path)) {
      throw new Error(
        'Legacy Office formats (.doc/.xls/.ppt) are not supported by local parser. Please convert to .docx/.xlsx/.pptx or switch document parser to ParlaneAI.',
      )
    }
    if (isOfficeFilePath(path)) return this.readDocument(path, signal)
    if (mimeType.startsWith('image/')) return this.parseImage(path, mimeType, signal)
    if (isEpubFilePath(path) || isText(path, mimeType)) return this.readDocument(path, signal)
    throw new Error(`Unsupported file type: ${mimeType}`)
  }

  private async parseImage(path: string, mediaType: string, signal: AbortSignal): Promise<string> {
    const model = await this.getVisionModel()
    if (!model) throw new Error('Vision model not configured for this knowledge base')
    const image = `data:${mediaType};base64,${await readFile(path, 'base64')}`
    const content = [
      { type: 'text' as const, text: INSTRUCTIONS },
      { type: 'image' as const, image, mediaType },
    ]
    const { contentParts } = await limitTime('Reading the picture', LONGEST_LOOK_SECONDS, signal, stop =>
      model.chat([{ role: 'user', content }], { signal: stop }),
    )
    return contentParts.map(part => (part.type === 'text' ? part.text : '')).join('')
  }
}
