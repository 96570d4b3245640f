// Small files of the kinds that people attach, for tests.
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { makeDocx, makeEpub, makePptx, makeXlsx } from './make-archives'
import { makePdf } from './make-pdf'

/** What each sample says, by the name of its file. */
export const sampleTexts = {
  'report.pdf': 'The heron stood in the shallows.',
  'letter.docx': 'The magpie kept the silver spoon.',
  'budget.xlsx': 'Birdseed for the winter',
  'talk.pptx': 'Swifts sleep in the air.',
  'novel.epub': 'The owl had read every book in the barn.',
  'nest.py': 'def count_eggs(nest):',
} as const
export type SampleName = keyof typeof sampleTexts

/** Writes one sample of each kind into the folder, and gives their paths. */
export async function writeSampleFiles(folder: string): Promise<Record<SampleName, string>> {
  const texts = sampleTexts
  const files: Record<SampleName, Uint8Array | string> = {
    'report.pdf': makePdf([texts['report.pdf'], 'It waited.']),
    'letter.docx': await makeDocx([texts['letter.docx'], 'Nobody asked for it back.']),
    'budget.xlsx': await makeXlsx({
      Costs: [
        ['Item', 'Price'],
        [texts['budget.xlsx'], 12.5],
      ],
    }),
    'talk.pptx': await makePptx([texts['talk.pptx'], 'They land to nest.']),
    'novel.epub': await makeEpub([`<h1>One</h1><p>${texts['novel.epub']}</p>`, '<h1>Two</h1><p>Then it slept.</p>']),
    'nest.py': `${texts['nest.py']}\n    return len(nest.eggs)\n`,
  }
  mkdirSync(folder, { recursive: true })
  const paths = Object.entries(files).map(([name, content]) => {
    const path = join(folder, name)
    writeFileSync(path, content)
    return [name, path]
  })
  return Object.fromEntries(paths)
}
