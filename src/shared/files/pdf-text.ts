import type { PDFDocumentLoadingTask, TextItem } from 'pdfjs-dist/types/src/display/api'
import { LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR } from './local-parser'
import { formatPdfPageMarker } from './page-markers'

/** The text of all pages, each below its marker; "" when no page has any. A page that can't be read counts as empty. */
export async function readPdfText(
  loading: PDFDocumentLoadingTask,
  onUnreadable: (page: number, error: unknown) => void = () => {},
): Promise<string> {
  try {
    const document = await loading.promise
    const pages: string[] = []
    for (let number = 1; number <= document.numPages; number++) {
      try {
        const page = await document.getPage(number)
        const { items } = await page.getTextContent()
        pages.push(joinTextItems(items.filter(item => 'str' in item)))
        page.cleanup()
      } catch (error) {
        onUnreadable(number, error)
        pages.push('')
      }
    }
    if (pages.every(text => !text)) return ''
    return pages.map((text, index) => `${formatPdfPageMarker(index + 1)}\n\n${text}`).join('\n\n')
  } catch (error) {
    const isLocked = error instanceof Error && error.name === 'PasswordException'
    throw isLocked ? new Error(LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR) : error
  } finally {
    await loading.destroy()
  }
}

/** An item that stands lower than the one before by more than half its height begins a new line. */
function joinTextItems(items: readonly Pick<TextItem, 'str' | 'transform' | 'height' | 'hasEOL'>[]): string {
  let text = ''
  let isInLine = false
  let previous: number | undefined
  for (const { str, transform, height, hasEOL } of items) {
    if (str) {
      const position: number = transform[5]
      const threshold = (height || Math.abs(transform[3] ?? 0)) / 2
      if (isInLine && previous !== undefined && Math.abs(position - previous) > threshold) text += '\n'
      text += str
      previous = position
      isInLine = !str.endsWith('\n')
    }
    if (hasEOL && isInLine) {
      text += '\n'
      isInLine = false
    }
  }
  return text.trim()
}
