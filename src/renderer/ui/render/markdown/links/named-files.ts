// Files of the chat's room and of its chosen folders, by the names that an answer gives them.
import { mediaTypeFromExtension } from '../../../../agent/image/media-type'
import { loadImage, readAsDataUrl } from '../../../../agent/image/resize-image'
import { rendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { getLogger } from '../../../../platform/logging/logger'
import { keepResults, Passing } from '../keep-results'

const log = getLogger('named-files')

export interface NamedFile {
  /** The likeliest first. */
  paths: readonly string[]
  sessionId: string
}

/** The path in a link that leads to no page of the web. The line that a model may name behind it is left out. */
export function parseFilePath(href: string): string | undefined {
  const written = href.trim().replace(/(:\d+){1,2}$/, '')
  if (/^file:/i.test(written)) return written.split(/[?#]/, 1)[0]
  // A single letter is a disk of Windows.
  if (/^(\/\/|[?#]|[a-z][\w+.-]+:)/i.test(written)) return undefined
  const [path = ''] = written.split(/[?#]/, 1)
  try {
    return decodeURIComponent(path) || undefined
  } catch {
    return path
  }
}

const keyOf = ({ paths, sessionId }: NamedFile) => JSON.stringify([sessionId, paths])

async function toRequest({ paths, sessionId }: NamedFile) {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  return { paths: [...paths], sessionId, workingDirectories: session?.settings?.workingDirectories }
}

/** Where each lies. What is not there may come yet. */
export const namedFiles = keepResults<NamedFile, string>(keyOf, async file => {
  const found = await attempt(async () => platform.sandboxFindNamedFile(await toRequest(file)))
  return found?.place ?? undefined
})

export async function openNamedFile(file: NamedFile): Promise<boolean> {
  const opened = await attempt(async () => platform.sandboxOpenNamedFile(await toRequest(file)))
  return opened?.success === true
}

/** Pictures as addresses that hold them, empty for what is none: the page itself may load no files. */
export const namedPictures = keepResults<NamedFile, string>(keyOf, async file => {
  const type = file.sessionId ? file.paths.map(mediaTypeFromExtension).find(Boolean) : undefined
  const read = type ? await attempt(async () => platform.sandboxReadNamedFile(await toRequest(file))) : undefined
  const picture = read?.success && new Blob([read.bytes as BlobPart], { type })
  // It may be damaged, or still be written.
  const isWhole = picture && (await loadImage(picture).catch(() => null))
  return isWhole ? readAsDataUrl(picture) : new Passing('')
})

/** A file that can't be had counts as one that isn't there, and the log tells why. */
async function attempt<Reply>(work: () => Promise<Reply>): Promise<Reply | undefined> {
  try {
    return await work()
  } catch (error) {
    log.warn('A file that an answer names is out of reach:', error)
    return undefined
  }
}
