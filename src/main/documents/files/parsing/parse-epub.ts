/*
 * Turns an electronic book into plain text. It follows the container to the package file, takes
 * the reading order from there, and reads the chapters in batches from the one open archive. A
 * chapter that fails costs its own text, while an error in the container or the package ends the
 * whole parse.
 */
import { posix } from 'node:path'
import { Archive } from './archive'
import { concurrentMap } from './concurrent-map'
import { log } from './log'

interface Chapter {
  id: string
  path: string
}

const AT_ONCE = 8
/** Elements that end a word, though no blank may stand there. */
const BLOCK =
  /^(address|article|aside|blockquote|br|caption|d[dlt]|div|fig(caption|ure)|footer|h[1-6r]|header|li|main|nav|ol|p|pre|section|t[dhr]|table|ul)$/

/** The chapters' texts in reading order, with an empty line between them. */
export function parseEpub(path: string): Promise<string> {
  return Archive.use(path, async archive => {
    const chapters = await readContents(archive)
    log.debug(`Starting concurrent processing of ${chapters.length} chapters with concurrency: ${AT_ONCE}`)
    const texts = await concurrentMap(chapters, chapter => readChapter(archive, chapter), AT_ONCE)
    log.debug(`Successfully processed ${texts.length}/${chapters.length} chapters`)
    // A chapter that failed or holds no words comes back as "", and would leave a stray gap
    // between its neighbours.
    const readable = texts.filter(text => text)
    if (!readable.length) throw new Error('No readable text content found in EPUB file')
    const text = readable.join('\n\n')
    log.info(`Successfully extracted ${text.length} characters from ${readable.length} chapters`)
    return text
  })
}

/** The chapters in the order of the book, which the names of their files don't tell. */
async function readContents(archive: Archive): Promise<Chapter[]> {
  let book = ''
  await archive.readXml('META-INF/container.xml', {
    onopentag(name, attributes) {
      // The first path found is kept, so a container that lists several is read by one of them.
      if (name.endsWith('rootfile')) book ||= attributes['full-path'] ?? ''
    },
  })
  const files = new Map<string, string>()
  const order: string[] = []
  const metadata: Record<string, string> = {}
  let field = ''
  await archive.readXml(book, {
    onopentag(name, { id = '', href = '', idref = '' }) {
      field = /^dc:(title|creator|language)$/.exec(name)?.[1] ?? ''
      // Paths in the package start from its own folder: with the package at OEBPS/content.opf, the
      // href text/one.xhtml becomes OEBPS/text/one.xhtml.
      if (name.endsWith('itemref')) order.push(idref)
      else if (name.endsWith('item')) files.set(id, posix.join(posix.dirname(book), href))
    },
    ontext(characters) {
      if (field) metadata[field] = (metadata[field] ?? '') + characters
    },
    // Any closing tag ends the field, so the blanks between elements don't get into the metadata.
    onclosetag() {
      field = ''
    },
  })
  log.info('EPUB metadata:', { ...metadata, chapters: order.length })
  // Looked up after the whole package is read, so it doesn't matter whether the files or their
  // order come first.
  return order.map(id => ({ id, path: files.get(id) ?? '' }))
}

async function readChapter(archive: Archive, { id, path }: Chapter): Promise<string> {
  const pieces: string[] = []
  let isBody = false
  let ignored = 0
  try {
    // A name in the archive may hold a percent sign itself, so the path is tried as written before
    // it is decoded. A malformed escape throws here, and is caught like other failures.
    await archive.readXml(
      archive.has(path) ? path : decodeURIComponent(path),
      {
        onopentagname(name) {
          if (name === 'body') isBody = true
          if (isIgnored(name)) ignored++
        },
        ontext(characters) {
          if (isBody && !ignored) pieces.push(characters)
        },
        onclosetag(name) {
          if (name === 'body') isBody = false
          if (isIgnored(name)) ignored--
          // Other elements add no blank, so a word with two bold letters stays whole. Surplus
          // blanks collapse at the end.
          if (BLOCK.test(name)) pieces.push(' ')
        },
      },
      // Many books use the names of HTML for letters, and close empty elements as XML does.
      { recognizeSelfClosing: true, recognizeCDATA: true },
    )
  } catch (error) {
    log.warn(`Failed to read chapter ${id}, skipping:`, error)
    return ''
  }
  return pieces.join('').replace(/\s+/g, ' ').trim()
}

const isIgnored = (element: string) => element === 'style' || element === 'script'
