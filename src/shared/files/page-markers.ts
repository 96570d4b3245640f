// In the text of a PDF each page stands below a line with its number.

export const formatPdfPageMarker = (page: number) => `==== Page ${page} ====`

const MARKERS = /^==== (Page \d+) ====$/m

/** One page of a text, or all of it where there are no markers. */
export interface Page {
  text: string
  /** "Page 102" */
  sectionPath?: string
}

/** The pages without their markers, which would be found in place of what stands below them. */
export function splitIntoPages(text: string): Page[] {
  const [start = '', ...rest] = text.split(MARKERS)
  const pages: Page[] = [{ text: start }]
  for (let index = 0; index < rest.length; index += 2) {
    pages.push({ text: rest[index + 1] ?? '', sectionPath: rest[index] })
  }
  return pages.filter(({ text }) => text.trim())
}
