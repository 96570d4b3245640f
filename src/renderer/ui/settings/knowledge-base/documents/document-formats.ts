// Which files a base takes. What they are called on the way into it: systems don't know the media type of every file.
import type { KnowledgeBase } from '../../../../../shared/knowledge-base/requests'

interface Format {
  type: string
  extensions: readonly string[]
  /** The parser on this machine can't read the old formats, and pictures need a model that sees. */
  needs?: 'service' | 'vision'
}

/**
 * The entries don't overlap in extension, so the first match getMediaType finds is the sole one.
 * An entry without needs is open to each base.
 */
const FORMATS: readonly Format[] = [
  { type: 'application/pdf', extensions: ['.pdf'] },
  { type: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document', extensions: ['.docx'] },
  { type: 'text/plain', extensions: ['.txt'] },
  { type: 'text/markdown', extensions: ['.md'] },
  { type: 'application/rtf', extensions: ['.rtf'] },
  { type: 'application/vnd.openxmlformats-officedocument.presentationml.presentation', extensions: ['.pptx'] },
  { type: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet', extensions: ['.xlsx'] },
  { type: 'text/csv', extensions: ['.csv'] },
  { type: 'application/epub+zip', extensions: ['.epub'] },
  { type: 'application/msword', extensions: ['.doc'], needs: 'service' },
  { type: 'application/vnd.ms-powerpoint', extensions: ['.ppt'], needs: 'service' },
  { type: 'application/vnd.ms-excel', extensions: ['.xls'], needs: 'service' },
  { type: 'image/jpeg', extensions: ['.jpg', '.jpeg'], needs: 'vision' },
  { type: 'image/png', extensions: ['.png'], needs: 'vision' },
  { type: 'image/gif', extensions: ['.gif'], needs: 'vision' },
  { type: 'image/webp', extensions: ['.webp'], needs: 'vision' },
  { type: 'image/bmp', extensions: ['.bmp'], needs: 'vision' },
]

type FileKind = Pick<File, 'name' | 'type'>

/**
 * An empty object is fine and yields just the formats without needs, the same as a base with a
 * local parser and no vision model.
 */
export function getAcceptedFormats({ documentParser, visionModel }: Partial<KnowledgeBase>): readonly Format[] {
  // No parser counts as the local one, and a model name of mere spaces counts as none.
  const has = { service: (documentParser?.type ?? 'local') !== 'local', vision: Boolean(visionModel?.trim()) }
  return FORMATS.filter(({ needs }) => !needs || has[needs])
}

export const listExtensions = (formats: readonly Format[]) => formats.flatMap(({ extensions }) => extensions)

/**
 * Either sign is enough: 'report' with type application/pdf passes, and so does 'report.PDF'
 * without a type. The list has to come from getAcceptedFormats, or 'old.doc' would pass for a base
 * that can't read it.
 */
export function isAccepted({ name, type }: FileKind, formats: readonly Format[]): boolean {
  return formats.some(format => format.type === type.toLowerCase() || endsIn(name, format))
}

/**
 * Looks through all formats, not just those a base takes. The system's word goes first, an empty
 * type falls to the extension, and 'Makefile' ends as text/plain.
 */
export const getMediaType = ({ name, type }: FileKind) =>
  type || FORMATS.find(format => endsIn(name, format))?.type || 'text/plain'

/**
 * The dot belongs to the extension, so 'old.docx' is not taken for '.doc'.
 */
const endsIn = (name: string, { extensions }: Format) =>
  extensions.some(extension => name.toLowerCase().endsWith(extension))
